import { expect, test } from 'vitest'
import { type Cells, evaluate } from './evaluate'
import { CellError, type Scalar, Unknown } from './values'

/**
 * Index 0 is the sheet's row 1, so B4 is `rows[3][1]`, 300. Dates are day counts (45292 is 1
 * January 2024), the codes are text, and the null makes B6 an empty cell.
 */
const rows: Scalar[][] = [
  ['Name', 'Amount', 'Date', 'Status', 'Code', 'Share', 'Score'],
  ['Anna', 1200.5, 45292, 'paid', '007', 0.12, 88],
  ['Bob', -80, 45323, 'unpaid', '12', 0.5, 91],
  ['李雷', 300, 45657, 'paid', '138', 0.07, 75],
  ['Zoë', 45.25, 46022, 'Unpaid', 'A1', 0.333, 91],
  ['Anna', null, 44255, 'paid*', '9', 0, 60],
]
/**
 * An undefined extent is what turns `Gone!A1:B2` into #REF!. With six rows in use,
 * `COUNTIF(B:B,"")` adds the 1,048,570 unused cells to the empty B6.
 */
const cells: Cells = {
  at: (column, row) => rows[row]?.[column] ?? null,
  extent: sheet => (sheet === 'Gone' ? undefined : { columns: 7, rows: rows.length }),
  named: name => (name === 'amounts' ? 'Data!$B$2:$B$6' : undefined),
  counts: () => true,
}

/** As LibreOffice has them, but for the few in which Excel differs from it. */
test.each<[string, Scalar]>([
  ['SUM(B:B)*2-B4/4', 2856.5],
  ['-2^2+10%', 4.1],
  ['0.1+0.2-0.3', 0],
  ['SUM(amounts)&" in "&COUNT(B2:B6)', '1465.75 in 4'],
  ['IF(B6="","none",B6)', 'none'],
  ['IFERROR(VLOOKUP("x",A2:B6,2,FALSE),"?")', '?'],
  ['VLOOKUP("bob",A2:D6,4,FALSE())', 'unpaid'],
  ['VLOOKUP(45300,C2:D5,2)', 'paid'],
  ['XLOOKUP("Anna",A2:A6,G2:G6,,0,-1)', 60],
  ['INDEX(A1:G6,MATCH("李雷",A1:A6,0),MATCH("Score",A1:G1,0))', 75],
  ['LOOKUP(1,0/(A2:A6="Anna"),G2:G6)', 60],
  ['SUMIF(D2:D6,"unpaid",B2)', -34.75],
  ['SUMIFS(B2:B6,D2:D6,"pa*",F2:F6,"<0.1")', 300],
  ['COUNTIF(D2:D6,"paid~*")', 1],
  ['COUNTIF(C2:C6,">=2025-01-01")', 1],
  ['COUNTIF(B:B,"")', 1_048_571],
  ['SUMPRODUCT(1/COUNTIF(A2:A6,A2:A6))', 4],
  ['SUMPRODUCT((MONTH(C2:C6)=1)*B2:B6)', 1200.5],
  ['AVERAGEIF(D2:D6,"paid",G2:G6)', 81.5],
  ['ROUND(1.005,2)+ROUNDUP(-2.11,1)+MOD(-7,3)', 0.81],
  ['DATEDIF(C2,C5,"Y")&"年"&DATEDIF(C2,C5,"YM")', '1年11'],
  ['TEXT(EOMONTH(C2,1),"yyyy年m月d日 aaaa")', '2024年2月29日 星期四'],
  ['TEXT(-1234.5,"#,##0.00;(#,##0.00)")', '(1,234.50)'],
  ['NUMBERVALUE("1.234,5",",",".")+NUMBERVALUE("")', 1234.5],
  ['NETWORKDAYS(C2,C3)+WEEKDAY(C2,2)', 25],
  ['REPLACE("13812345678",4,4,"****")', '138****5678'],
  ['TEXTJOIN(", ",TRUE,A2:A4)', 'Anna, Bob, 李雷'],
  ['RANK(B2,B2:B6)+LARGE(G2:G6,2)+MEDIAN(G2:G6)', 180],
  ['ROUND(PMT(0.05/12,360,300000),2)', -1610.46],
  ['SEARCH("?*b","Anna and Bob")&COUNTIF(A2:A6,"*n?a")&COUNTIF(A2:A6,"a*n*n*a")', '122'],
  ['EOMONTH(B6,0)&" "&EDATE(B6,12)&" "&ISOWEEKNUM(B6)', '31 366 52'], // of an empty cell
  ['ROUND(YEARFRAC("2024-01-31","2023-03-15"),5)+COUNT("12",TRUE,"x")', 2.87778],
  ['E3*2+"5"', 29],
  ['B2:B6*1', 300], // of the formula's own row
])('%s comes to %s', (formula, result) => {
  const value = evaluate(formula, { column: 9, row: 3 }, cells)
  // Numbers may differ in the last binary digits, so nine decimals have to do; text has to be
  // identical.
  if (typeof result === 'number') expect(value).toBeCloseTo(result, 9)
  else expect(value).toBe(result)
})

test.each([
  ['1/0', '#DIV/0!'],
  ['B2+A2', '#VALUE!'],
  ['SUM(Gone!A1:B2)', '#REF!'],
  ['MATCH("x",A2:A6,0)', '#N/A'],
])('%s is an error: %s', (formula, code) => {
  // `toBe` compares by identity, so this relies on `CellError.of` giving the same object for the
  // same code.
  expect(evaluate(formula, { column: 9, row: 3 }, cells)).toBe(CellError.of(code))
})

// `Jan:Dec` spans several sheets, which the parser refuses, so there is no tree to evaluate.
test.each(['CUBEVALUE(A1)', 'SUM(Jan:Dec!A1)', '"1/2/2026"+1'])('what %s comes to, only Excel can tell', formula => {
  expect(() => evaluate(formula, { column: 9, row: 3 }, cells)).toThrow(Unknown)
})
