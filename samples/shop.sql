-- A small trading company: 200 customers, 60 products, 5000 orders of two years. The same numbers give the same rows every time.
-- Names stand side by side in texts, each in a field of ten characters.

create table regions (id int not null primary key, name varchar(40) not null)
insert regions values (1, 'Austria') insert regions values (2, 'Germany') insert regions values (3, 'France') insert regions values (4, 'England')

create table customers (id int identity primary key, name varchar(40) not null, city varchar(40) not null, kind char(1) not null,
  newsletter char(1) not null, region int not null references regions, language char(2) not null, discount float null, logo varchar(80) null)
create table products (id int not null primary key, name varchar(60) not null, price decimal(9,2) not null, stock int not null,
  picture varchar(80) null)
create table orders (id int not null primary key, customer int not null references customers, ordered datetime not null,
  sold_in int not null, amount decimal(11,2) not null)
create table lines (order_id int not null references orders, line int not null, product int not null references products,
  quantity int not null, price decimal(9,2) not null, primary key (order_id, line))
-- The pictures of the catalogue come from pictures.sql.
create table documents (id int not null primary key references products, description varchar(120) not null, content image null)

create table digits (d int not null)
insert digits values (0) insert digits values (1) insert digits values (2) insert digits values (3) insert digits values (4)
insert digits values (5) insert digits values (6) insert digits values (7) insert digits values (8) insert digits values (9)
create table numbers (n int not null primary key, place int not null)
insert numbers select a.d + 10 * b.d + 100 * c.d + 1000 * e.d, (a.d * 7 + b.d * 3 + c.d) % 16 from digits a, digits b, digits c, digits e
  where e.d < 5

insert customers (name, city, kind, newsletter, region, language, discount)
select
  case when n % 10 = 7 then 'School of ' + rtrim(substring('Wien      Graz      Linz      Salzburg  Köln      Bremen    Leipzig   Ulm       Lyon      Nantes    Besançon  Lille     Bristol   York      Leeds     Norwich', place * 10 + 1, 10))
    else rtrim(substring('Anna      Paul      Chloé     James     Marta     René      Olivia    Jonas     Sophie    Henry', n / 20 * 10 + 1, 10))
    + ' ' + rtrim(substring('Moser     Dubois    Taylor    Schröder  Lambert   Wright    Gruber    Fontaine  Hughes    Krüger    Mercier   Bennett   Steiner   Girard    Cooper    Vogel     Rousseau  Palmer    Winkler   Lefèvre', n % 20 * 10 + 1, 10))
    + case when n % 10 in (2, 5) then ' & Co' else '' end end,
  rtrim(substring('Wien      Graz      Linz      Salzburg  Köln      Bremen    Leipzig   Ulm       Lyon      Nantes    Besançon  Lille     Bristol   York      Leeds     Norwich', place * 10 + 1, 10)),
  case when n % 10 = 7 then 'g' when n % 10 in (2, 5) then 'c' else 'p' end,
  case when n % 3 = 0 then 'y' else 'n' end, place / 4 + 1, substring('dedefren', place / 4 * 2 + 1, 2),
  case when n % 10 in (2, 5) then 0.05 else null end
from numbers where n < 200 order by n

insert products values (1, 'Claw hammer', 18.90, 140, null)
insert products values (2, 'Rubber mallet', 14.50, 60, null)
insert products values (3, 'Hand saw', 24.95, 85, null)
insert products values (4, 'Hacksaw', 19.80, 70, null)
insert products values (5, 'Saw blades, 10 pieces', 8.75, 300, null)
insert products values (6, 'Chisel set', 42.00, 45, null)
insert products values (7, 'Block plane', 55.60, 20, null)
insert products values (8, 'Wood file', 11.20, 110, null)
insert products values (9, 'Screwdriver set', 29.90, 130, null)
insert products values (10, 'Hex keys', 9.95, 160, null)
insert products values (11, 'Open-end spanners', 48.50, 55, null)
insert products values (12, 'Adjustable spanner', 22.40, 75, null)
insert products values (13, 'Combination pliers', 17.30, 120, null)
insert products values (14, 'Side cutters', 16.80, 95, null)
insert products values (15, 'Pipe wrench', 33.70, 35, null)
insert products values (16, 'Tape measure, 5 m', 7.60, 250, null)
insert products values (17, 'Folding rule', 5.40, 310, null)
insert products values (18, 'Spirit level, 60 cm', 26.90, 50, null)
insert products values (19, 'Try square', 13.95, 65, null)
insert products values (20, 'Chalk line', 9.10, 80, null)
insert products values (21, 'Cordless drill', 149.00, 40, null)
insert products values (22, 'Hammer drill', 119.50, 25, null)
insert products values (23, 'Drill bits for wood', 21.30, 140, null)
insert products values (24, 'Drill bits for steel', 27.80, 125, null)
insert products values (25, 'Masonry bits', 18.60, 90, null)
insert products values (26, 'Jigsaw', 89.90, 30, null)
insert products values (27, 'Circular saw', 159.00, 18, null)
insert products values (28, 'Orbital sander', 74.50, 28, null)
insert products values (29, 'Sandpaper, 50 sheets', 12.40, 400, null)
insert products values (30, 'Angle grinder', 82.30, 22, null)
insert products values (31, 'Grinding discs', 15.75, 210, null)
insert products values (32, 'Heat gun', 39.90, 33, null)
insert products values (33, 'Glue gun', 24.60, 48, null)
insert products values (34, 'Wood glue, 750 g', 8.95, 180, null)
insert products values (35, 'Assembly adhesive', 6.85, 220, null)
insert products values (36, 'Wood screws, 200 pieces', 10.90, 500, null)
insert products values (37, 'Machine screws, 100 pieces', 9.30, 420, null)
insert products values (38, 'Wall plugs, 100 pieces', 5.95, 650, null)
insert products values (39, 'Nails, 1 kg', 7.20, 380, null)
insert products values (40, 'Washers, 200 pieces', 4.80, 460, null)
insert products values (41, 'Hinges, pair', 6.40, 240, null)
insert products values (42, 'Door handle', 28.70, 60, null)
insert products values (43, 'Padlock', 16.25, 100, null)
insert products values (44, 'Cylinder lock', 34.90, 55, null)
insert products values (45, 'Shelf brackets, pair', 8.15, 190, null)
insert products values (46, 'Step ladder', 64.00, 26, null)
insert products values (47, 'Extension ladder', 189.00, 12, null)
insert products values (48, 'Workbench', 229.00, 9, null)
insert products values (49, 'Bench vice', 71.80, 17, null)
insert products values (50, 'Screw clamps, pair', 23.50, 70, null)
insert products values (51, 'Tool box', 37.40, 44, null)
insert products values (52, 'Work gloves', 6.95, 330, null)
insert products values (53, 'Safety glasses', 9.60, 170, null)
insert products values (54, 'Ear defenders', 19.40, 85, null)
insert products values (55, 'Dust masks, 20 pieces', 13.10, 260, null)
insert products values (56, 'Paint brush set', 11.80, 150, null)
insert products values (57, 'Paint roller', 7.90, 175, null)
insert products values (58, 'Masking tape', 3.45, 540, null)
insert products values (59, 'White wall paint, 10 l', 46.50, 62, null)
insert products values (60, 'Wood varnish, 2.5 l', 32.20, 58, null)

-- The department and whether the web shop offers the product.
alter table products add department char(1) null, online char(1) null
go
update products set department = case when id between 21 and 33 then 'p' when id between 36 and 45 then 'f' when id between 46 and 55 then 'w'
  when id > 20 then 'g' else 'h' end, online = case when stock < 20 then 'n' else 'y' end

insert orders select n + 1, (n * 37 + n / 11 * n) % 200 + 1, dateadd(day, n * 731 / 5000, '2024-01-01'), 2024, 0 from numbers
insert lines select n + 1, d, (n * 13 + d * 17 + n / 7) % 60 + 1, (n * d * 7 + n / 9) % 6 + 1, 0 from numbers, digits
  where d between 1 and n * 31 % 4 + 1
update lines set price = (select price from products where id = lines.product)
update orders set sold_in = datepart(year, ordered), amount = (select sum(quantity * price) from lines where order_id = orders.id)

insert documents (id, description) values (1, 'Forged head of 450 g and a handle of hickory with a rubber grip.')
insert documents (id, description) values (2, 'Drives joints together without leaving a mark on the wood.')
insert documents (id, description) values (3, 'Blade of 500 mm with hardened teeth, for boards and beams.')
insert documents (id, description) values (9, 'Six slotted and cross-head drivers in a canvas roll.')
insert documents (id, description) values (12, 'Opens to 34 mm. The jaw stays where you have set it.')
insert documents (id, description) values (13, 'Grips, bends and cuts wire of up to 3 mm.')
insert documents (id, description) values (16, 'The tape stops by itself and rolls back at the press of a button.')
insert documents (id, description) values (18, 'Aluminium, with three vials and ground edges.')
insert documents (id, description) values (21, 'Two speeds, 18 volts, and two batteries in the case.')
insert documents (id, description) values (26, 'For curves in wood of up to 80 mm. Blades fit without a tool.')
insert documents (id, description) values (43, 'Brass body and hardened shackle, with three keys.')
insert documents (id, description) values (46, 'Five steps, 11 kg, and a tray for the paint.')
insert documents (id, description) values (51, 'Steel, with five trays that open as you lift the lid.')
insert documents (id, description) values (57, 'Short pile for smooth walls. The sleeve can be washed.')

drop table numbers
drop table digits

-- The extended attributes, from which generated definitions take their headings, formats, edit styles and rules. The products have none.
create table kqcattbl (kqt_tnam char(30) null, kqt_tid int null, kqt_ownr char(30) null, kqd_fhgt smallint null, kqd_fwgt smallint
  null, kqd_fitl char(1) null, kqd_funl char(1) null, kqd_fchr smallint null, kqd_fptc smallint null, kqd_ffce char(32) null, kqh_fhgt
  smallint null, kqh_fwgt smallint null, kqh_fitl char(1) null, kqh_funl char(1) null, kqh_fchr smallint null, kqh_fptc smallint null,
  kqh_ffce char(32) null, kql_fhgt smallint null, kql_fwgt smallint null, kql_fitl char(1) null, kql_funl char(1) null, kql_fchr
  smallint null, kql_fptc smallint null, kql_ffce char(32) null, kqt_cmnt varchar(254) null)
create table kqcatcol (kqc_tnam char(30) null, kqc_tid int null, kqc_ownr char(30) null, kqc_cnam char(30) null, kqc_cid smallint null,
  kqc_labl varchar(254) null, kqc_lpos smallint null, kqc_hdr varchar(254) null, kqc_hpos smallint null, kqc_jtfy smallint null,
  kqc_mask varchar(31) null, kqc_case smallint null, kqc_hght smallint null, kqc_wdth smallint null, kqc_ptrn varchar(31) null,
  kqc_bmap char(1) null, kqc_init varchar(254) null, kqc_cmnt varchar(254) null, kqc_edit varchar(31) null, kqc_tag varchar(254) null)
create table kqcatfmt (kqf_name varchar(30) not null, kqf_frmt varchar(254) not null, kqf_type smallint not null, kqf_cntr int null)
create table kqcatvld (kqv_name varchar(30), kqv_vald varchar(254), kqv_type smallint, kqv_cntr int null, kqv_msg varchar(254) null)
create table kqcatedt (kqe_name varchar(30), kqe_edit varchar(254) null, kqe_type smallint, kqe_cntr int null, kqe_seqn smallint,
  kqe_flag int null, kqe_work char(32) null)
grant select on kqcattbl to public grant select on kqcatcol to public grant select on kqcatfmt to public
grant select on kqcatvld to public grant select on kqcatedt to public

insert kqcatfmt values ('money', '#,##0.00', 81, 1)
insert kqcatvld values ('fraction', 'isnull(@value) or (@value >= 0 and @value < 1)', 81, 1, '"Enter a percentage such as 5% instead of " + @value + "."')
insert kqcatedt values ('yes or no', '', 85, 1, 1, 536870916, null)
insert kqcatedt values ('yes or no', 'y', 85, 1, 2, 0, null) insert kqcatedt values ('yes or no', 'n', 85, 1, 3, 0, null)
insert kqcatedt values ('kind', '', 87, 1, 1, 2, null)
insert kqcatedt values ('kind', 'Person', 87, 1, 2, 0, null) insert kqcatedt values ('kind', 'p', 87, 1, 3, 0, null)
insert kqcatedt values ('kind', 'Company', 87, 1, 4, 0, null) insert kqcatedt values ('kind', 'c', 87, 1, 5, 0, null)
insert kqcatedt values ('kind', 'Public', 87, 1, 6, 0, null) insert kqcatedt values ('kind', 'g', 87, 1, 7, 0, null)

insert kqcattbl (kqt_tnam, kqt_ownr) values ('customers', 'dbo')
insert kqcattbl (kqt_tnam, kqt_ownr) values ('lines', 'dbo')
insert kqcattbl (kqt_tnam, kqt_ownr) values ('orders', 'dbo')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_hdr, kqc_labl) values ('customers', 'dbo', 'id', 'Number', 'Number:')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_wdth, kqc_init, kqc_edit) values ('customers', 'dbo', 'kind', 200, 'p', 'kind')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_wdth, kqc_init, kqc_edit) values ('customers', 'dbo', 'newsletter', 40, 'n', 'yes or no')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_wdth) values ('customers', 'dbo', 'language', 60)
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_mask, kqc_ptrn) values ('customers', 'dbo', 'discount', '0%', 'fraction')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_hdr, kqc_labl, kqc_mask) values ('lines', 'dbo', 'price', 'Unit Price', 'Unit price:', 'money')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_mask) values ('orders', 'dbo', 'ordered', '[shortdate]')
insert kqcatcol (kqc_tnam, kqc_ownr, kqc_cnam, kqc_mask) values ('orders', 'dbo', 'amount', 'money')
go
create procedure bestsellers @since datetime as
  -- The products that have earned more than the average one since the date, with what is left of them in stock.
  declare @average money
  select @average = sum(quantity * price) / count(distinct product) from lines, orders where order_id = orders.id and ordered >= @since

  select products.name, count(*) orders, sum(quantity) sold, products.stock, sum(quantity * lines.price) revenue
  from products, lines, orders
  where product = products.id and order_id = orders.id and ordered >= @since
  group by products.name, products.stock
  having sum(quantity * lines.price) > @average
  order by revenue desc
go
