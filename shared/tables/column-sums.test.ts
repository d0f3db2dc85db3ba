/*
 * Runs whole texts of files through `columnSums` and compares one line per table: name, number of
 * rows added up, and the sums. The cases cover reading as well as adding: separators, ways of
 * writing numbers, headings, totals and queries. As many of them expect silence, a change that
 * sums more than before can break the table just as one that sums less.
 */
import { expect, test } from 'vitest'
import { columnSums } from './column-sums'

/**
 * The quoted field holds a separator. Without a heading, -0.10 still marks the first row as data,
 * as it is no bare run of digits, and the column goes by its number, 3. The sum keeps the most
 * decimals found: -0.10, -5 and -0.20 give -5.30.
 */
const payments = '03/01/2026,TESCO 12,-0.10\n04/01/2026,ALDI,-5\n05/01/2026,"Tesco, again",-0.20'
/**
 * `tablesIn` splits at this mark, which must fill its line. The breaks around the rows leave blank
 * rows: the leading one is skipped in the search for a first row with several filled cells.
 */
const sheet = (name: string, rows: string) => `--- 工作表：${name} ---\n${rows}\n`

// Path, text and query come first, then the expected lines; a case that stops at the query expects
// none. In rounded.csv the gross amounts make 7.50 and the last row says 7.49: for the fourth row
// 0.015 may be lost to rounding, so it counts as a sum and the table is left out. In units.csv,
// £500 and a bare 10 are of two kinds, so only Hours is summed.
test.each<[string, string, string, ...string[]]>([
  ['a.csv', `Date,What,Amount\n${payments}`, 'tesco', 'a.csv 2: Amount -0.30'],
  ['a.csv', payments, '', 'a.csv 3: 3 -5.30'],
  [
    'a.csv',
    'Name,Pay,Account\nA,"£1,200.50",1234567890\nB,£99,+441234\nTotal,"£1,299.50",',
    '',
    'a.csv 2: Pay 1299.50',
  ],
  ['a.csv', 'Datum;Betrag\n1.2.2026;-1.234,50\n2.2.2026;0,75', '', 'a.csv 2: Betrag -1233.75'],
  ['grouped.csv', 'Kunde;Umsatz\nA;1.200\nB;950\nC;13.500', '', 'grouped.csv 3: Umsatz 15650'],
  [
    'big.csv',
    'Who,Sales,Since\nA,99000,20190131\nB 1,210000,20200201\nB 2,300500,20210301',
    'b',
    'big.csv 2: Sales 510500',
  ],
  ['spss.csv', 'a,b,c\n.021,-.5,1e-07\n1.2,.25,2.5e-08', '', 'spss.csv 2: a 1.221; b -0.25'],
  ['thousands.csv', 'Who;Sales\nA;1,200\nB;950\nC;13,500', '', 'thousands.csv 3: Sales 15650'],
  [
    'prices.csv',
    'Pos;Menge;kg;EK\n1.1;1.200;1,250;0,0325\n1.2;5.000;2,125;12,5\n1.3;2.000;4,500;3',
    '',
    'prices.csv 3: Pos 3.6; Menge 8200; kg 7.875; EK 15.5325',
  ],
  ['unclear.csv', 'a;b\n1.234;12.5\n2.345;3.5', '', 'unclear.csv 2: b 16.0'],
  ['web.csv', 'a,b\n"1.234,50",1.200\n"12,50",2.300', '', 'web.csv 2: a 1247.00; b 3500'],
  ['bank.csv', 'Konto 12, Stand Mai\n\nWer;Betrag\nA, B;1,50\nC, D;2,25-', '', 'bank.csv 2: Betrag -0.75'],
  ['erp.csv', 'Wer|Netto\nA|1.200,50\nB|2,25', '', 'erp.csv 2: Netto 1202.75'],
  ['excel.csv', 'sep=;\nWer;Netto\nA;1,50\nB;2,25', '', 'excel.csv 2: Netto 3.75'],
  ['a.xlsx', sheet('账', '项目\t金额\n饭 5" 盘\t¥12.5\n车\t3元\n合计\t15.5'), '', 'a.xlsx 2: 金额 15.5'],
  ['a.xlsx', sheet('账', '项目\t金额\n房\t1.2万\n车\t３００元'), '', 'a.xlsx 2: 金额 12300'],
  [
    'a.xls',
    `${sheet('一班', '\t数学\n甲\t1\n乙\t3')}\n${sheet('二班', '\t数学\n丙\t3\n丁\t5')}`,
    '',
    ...['a.xls (一班) 2: 数学 4', 'a.xls (二班) 2: 数学 8'],
  ],
  ['year.csv', 'Month,Gas,Water\nJan,1.5,2\nFeb,2,2\nMar,0,0\nYEAR,3.5,4', '', 'year.csv 3: Gas 3.5; Water 4'],
  // April is as much as the months before it. Is "Razem" a customer?
  ['months.csv', 'Month,Sales\nJan,8000\nFeb,9000\nMar,13000\nApr,30000\nMay,12000', ''],
  ['rounded.csv', 'Was;Netto;Brutto\nA;1,10;1,31\nB;2,10;2,50\nC;3,10;3,69\nRazem;6,30;7,49', ''],
  ['parts.csv', 'Filiale;Umsatz\nN 1;100,50\nN 2;200,25\nSumme N;300,75\nS 1;300\nS 2;7,10\nSumme S;307,10', ''],
  ['a.xlsx', sheet('Bills', 'Our year\t\t\nWhat\tNet\tGross\nA\t1.5\t2\nB\t2\t4'), '', 'a.xlsx 2: Net 3.5; Gross 6'],
  ['budget.csv', 'Item,Amount\nRent,500\nGas,20\nTotal,520\nBudget,600\nLeft,80', ''],
  ['apart.csv', 'Item,Amount\nRent,500\nGas,20\n\nSavings,600\nLoans,80', ''],
  ['noted.csv', 'Item,Amount\nRent,500\nGas,20\nTotal,520\nMean,260\n\nFrom the bank', '', 'noted.csv 2: Amount 520'],
  ['units.csv', 'Item,Amount,Hours\nRent,£500,1\nDiscount,10,2\nGas,£20,4', '', 'units.csv 3: Hours 7'],
  ['numbered.csv', 'Pos,Item,Amount\n1,Oak,500\n2,Ash,20\n3,Oak,7', 'oak', 'numbered.csv 2: Amount 507'],
  ['two.csv', 'Item;Kind;Amount\nOak;A;500\nOak;B;20\nOak;A;7', 'oak;a', 'two.csv 2: Amount 507'],
  ['unclear.csv', 'a,1\nb,2\nc,3', ''],
  [
    'gifts.csv',
    'Envelope,Fund,Amount\n01031,Offertory,$50.00\n10034,Offertory,($25.00)\n01055,Roof (2),$ (1.50)\n01031,Offertory,$23.50',
    '',
    'gifts.csv 4: Amount 47.00',
  ],
  ['words.csv', 'a,b\n1,2\n3,n/a\n5,n/a', 'n/a', 'words.csv 2: a 8'],
  ['notes.txt', 'a,b\n1,2\n3,4', ''],
  ['empty.csv', '', ''],
])('the columns of %s add up %#', (path, text, query, ...sums) => {
  expect(columnSums(path, text, query).map(({ name, rows, sums }) => `${name} ${rows}: ${sums}`)).toEqual(sums)
})

test('a table of many columns with long titles is summed up in a few words', () => {
  // Three rows of ones are no count like 1, 2, 3, so each column would bring a sum. Fifty sums
  // with titles cut to about 80 characters stay near 4200 characters.
  const row = (cell: string) => `${Array(5000).fill(cell).join(',')}\n`
  expect(columnSums('a.csv', row('a'.repeat(500)) + row('1').repeat(3))[0]?.sums.length).toBeLessThan(5000)
})
