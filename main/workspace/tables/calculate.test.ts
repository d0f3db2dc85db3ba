/*
 * Runs the calculate tool end to end: the code of each case goes into the real QuickJS engine with
 * tables read from a workspace on disk. turnIn builds the program and the turn, open asks
 * calculationTools for its offer, and the tests call run on that offer with made-up tool calls and
 * compare the text that a model would get. What a long answer leaves behind is read with resultOf
 * from the same turn object, so offer and check have to share it. The last two tests need no
 * engine and look only at how tableFile writes separated values.
 */
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { ToolRun, Turn } from '../../chat'
import type { Program } from '../../shell'
import { Workspace } from '../workspace.fixture'
import { calculationTools, resultOf } from './calculate'
import { tableFile } from './table-file'

const wasm = join(import.meta.dirname, '../../../node_modules/@jitl/quickjs-wasmfile-release-sync/dist')

/**
 * calculate looks for the engine at engines/quickjs.wasm below appDir, so the WebAssembly file is
 * copied there before any code can run.
 */
function turnIn(files: Record<string, string>, commands = false) {
  const { base, context } = new Workspace(files)
  cpSync(join(wasm, 'emscripten-module.wasm'), join(base, 'engines/quickjs.wasm'))
  const turn = {
    request: { messages: [] },
    question: '',
    needs: new Set(),
    settings: { workspace: { commands } },
    roots: context.roots,
    signal: context.signal,
  }
  // The casts hide that only a few fields are filled. When calculate comes to read another field
  // of the turn or the program, it has to be added here, or it is undefined in all of these tests.
  return { program: { appDir: base } as Program, turn: turn as unknown as Turn }
}

async function open(files: Record<string, string>, commands = false) {
  const { program, turn } = turnIn(files, commands)
  return calculationTools(program).offer(turn)
}

test('code reckons over tables, where no command can, and reaches nothing else', async () => {
  const takings = 'Day,Cash,Phone\n2026-11-01,"£1,200.10",0171\n2026-11-02,,0172\n2026-12-06,0.2,0173\n'
  const bookList = '@book{b,\n}\n\n@book{a,\n}\n'
  const offer = await open({
    'shop/takings.csv': takings,
    'who.csv': 'Phone;Name\n0173;Zoë',
    'a.bib': bookList,
    '.env': 'TOKEN=1',
    'erp.xls': 'Wer\tNetto\nA\t1.200\nB\t1,5\n',
  })
  const run = async (code: string, ...files: string[]) => {
    // Every request for leave is refused. Answers therefore show that no leave was needed, and
    // .env shows what a refusal looks like.
    const { text } =
      (await offer?.run({ args: { files, code }, approve: async () => false } as unknown as ToolRun)) ?? {}
    // Cuts the legend off an answer, where a blank line precedes it. After an error it follows a
    // single line break and stays, so the error cases can match it.
    return text?.replace(/\n\ntables\[0\][\s\S]*/, '')
  }
  const [shop, who] = ['shop/takings.csv', 'who.csv']
  // "£1,200.10" reaches the code as 1200.1 and the empty cell as null, which adds nothing: 1200.1
  // + 0 + 0.2 = 1200.3. Phone numbers keep their leading zero as texts, so 0173 is found in both
  // tables. The .bib file is split at its empty line, which works only because texts keep empty
  // rows.
  const cases: [code: string, answer: string | RegExp, ...files: string[]][] = [
    ['tables[0].slice(1).reduce((sum, row) => sum + row[1], 0)', '1200.3', shop],
    ['return tables[0].slice(1).map(([day]) => new Date(day).getDay())', '[0,1,0]', shop],
    ['tables[0].find(row => row[2] === tables[1][1][0])[0]', '2026-12-06', shop, who],
    ['const sums = new Map([["a", 0 / 0]]); console.log(1); sums', '1\n{"a":"NaN"}', who],
    ['tables[0].map(([line]) => line).join("\\n").split("\\n\\n").sort()[0]', '@book{a,\n}', 'a.bib'],
    ['const x = 1', /no value/, who],
    ['tables[0][9][0]', /^Error: TypeError: .*\ntables\[0\]: who.csv, 2 rows, the last: \["0173","Zoë"\]$/, who],
    ['typeof process + typeof require + typeof fetch', 'undefinedundefinedundefined', who],
    ['const f = () => f(); f()', /^Error: /, who],
    ["throw Error('a'.repeat(1e6))", /^Error: Error: a{900,1000}…\ntables/, who],
    ['1', /^Error: /, '../engines/quickjs.wasm'],
    ['tables[0][0]', 'The user denied this.', '.env'],
  ]
  for (const [code, answer, ...files] of cases) {
    expect(await run(code, ...files)).toEqual(typeof answer === 'string' ? answer : expect.stringMatching(answer))
  }
  // Nothing in the engine ends a function of its own.
  vi.spyOn(AbortSignal, 'timeout').mockReturnValueOnce(AbortSignal.timeout(1000))
  // indexOf over 2 ** 40 places stays inside one built-in function, so only the signal from
  // outside ends it. The mocked signal makes that one second instead of fifteen.
  expect(await run('Array.prototype.indexOf.call({ length: 2 ** 40 }, 1)', who)).toMatch(/^Error: it ran for too long/)
  // The first folder has no table and the question asks for none. The second has one, but commands
  // may run there, which rules the tool out.
  expect([await open({ 'a.txt': '' }), await open({ 'a.csv': '' }, true)]).toEqual([null, null])
})

test('pasted numbers are reckoned by code, also where commands would be allowed in a folder', () => {
  const { program, turn } = turnIn({}, true)
  // Without a folder no command can run, whatever the setting says, so only the count of numbers
  // in the question decides.
  const offer = (question: string) => calculationTools(program).offer({ ...turn, roots: [], question })
  // Six lines of two numbers make twelve, the least that holdsManyNumbers accepts.
  expect(offer(`what's the mean of these\n${'194.5\t20.79\n'.repeat(6)}`)).not.toBeNull()
  expect(offer('what is 194.5 + 20.79')).toBeNull()
})

test('a long table is pasted and reckoned with, also when a later question is about it', async () => {
  const { program, turn } = turnIn({}, true)
  const sales = Array.from({ length: 100 }, (_, i) => `${i}/5\t"Mesa, ""roble"""\t1.200,50 €`).join('\n')
  const ask = async (files: string[], ...said: string[]) => {
    const messages = said.map(content => ({ role: 'user' as const, content }))
    const offer = await calculationTools(program).offer({ ...turn, request: { ...turn.request, messages } })
    // A sum plus a text is joined: 100 rows of 1200.5 make 120050, and the second row follows it
    // directly. One answer so shows both the numbers and how the quoted cell was read.
    const code = 'tables[0].reduce((sum, row) => sum + (row[2] ?? 0), 0) + String(tables[0][1])'
    return (await offer?.run({ args: { files, code }, approve: async () => false } as unknown as ToolRun))?.text
  }
  const sumOf = async (...said: string[]) => (await ask(['message'], ...said))?.split('\n')[0]
  // The second row is 1/5, so neither the line with the time nor the question above the table has
  // become a row. The table is also found when a later message came after it.
  expect(await sumOf(`[Sent 2026-12-28 Monday 19:40, UTC+0]\nHow much?\n${sales}\nThanks`, 'And in May?')).toBe(
    '1200501/5,Mesa, "roble",1200.5',
  )
  // Without tabs each line is a row of one cell. row[2] is then missing, the sum stays 0, and the
  // line follows it as it was typed.
  expect(await sumOf(sales.replaceAll('\t', ' '))).toMatch(/^01\/5 "Mesa/)
  // No file is named, but the code speaks of tables and only one was sent, so that one is taken.
  expect(await ask([], sales)).toMatch(/^120050/)
  expect(await ask(['sales'], sales)).toMatch(/^Error: .*\nfiles can name: message$/)
  // Nothing is pasted and commands may run in the folder, so there is no offer to run.
  expect(await sumOf('How much?')).toBeUndefined()
  turn.request.earlier = { upTo: 'q1', files: [], pasted: sales } // summarised meanwhile
  expect(await sumOf('And in June?')).toMatch(/^120050/)
})

test('a long table that the code comes to is whole as a file, and the model hears that it sees only a part', async () => {
  const rows = Array.from({ length: 3000 }, (_, i) => `${i},"Müller, ""Jo"""\n`).join('')
  const { program, turn } = turnIn({ 'many.csv': `No,Name\n${rows}` })
  const offer = await calculationTools(program).offer(turn)
  // Rows as lists and rows as objects have to give the same file: the field names of the first
  // object become the line of titles.
  for (const code of ['tables[0]', 'tables[0].slice(1).map(([No, Name]) => ({ No, Name }))']) {
    const { text } = (await offer?.run({ args: { files: ['many.csv'], code } } as unknown as ToolRun)) ?? {}
    expect(text).toMatch(/\n…\(\d+ characters left out\)\n\nFor a file of all 3001 lines: write_file /)
    // The answer is cut after 20,000 characters, the kept file is not. The mark at its start is
    // there because of the ü, and the commas suppose a region that separates with them.
    expect(resultOf(turn)).toMatchObject({ ext: 'csv', bytes: Buffer.from(`\ufeffNo,Name\n${rows}`) })
  }
  const code = '"BEGIN:VEVENT\\nSUMMARY:a, b\\n".repeat(20)'
  await offer?.run({ args: { code } } as unknown as ToolRun)
  // Lines with one and with two fields are no table, so the value is kept as plain text, in place
  // of the table from before.
  expect(resultOf(turn)).toMatchObject({ ext: 'txt', bytes: Buffer.from('BEGIN:VEVENT\nSUMMARY:a, b\n'.repeat(20)) })
})

// A decimal comma makes the semicolon the separator and turns 1.5 into 1,5. Switzerland has the
// semicolon with a decimal point. Where commands run, the region has no say.
test.each([
  ['en-US', false, 'a,b;c\n1.5,2\n'],
  ['de-DE', false, 'a;"b;c"\n1,5;2\n'],
  ['de-CH', false, 'a;"b;c"\n1.5;2\n'],
  ['de-DE', true, 'a,b;c\n1.5,2\n'],
])('separated values are as Excel opens them in %s; where commands run: %s', (region, commands, text) => {
  const rows = [
    ['a', 'b;c'],
    ['1.5', '2'],
  ]
  expect(tableFile(rows, { commands }, region).toString()).toBe(text)
})

test.each(['en-US', 'de-DE'])('separated values call no other program or server when they are opened in %s', region => {
  const rows = [["=cmd|'/c a,b'!A1"], ['=IF(1,WEBSERVICE(A1))']]
  const lines = tableFile(rows, { commands: false }, region).toString().trim().split('\n')
  // Both cells hold a comma, so they are quoted where it separates, as in en-US, and bare in
  // de-DE. The apostrophe has to come before the equals sign either way.
  for (const line of lines) expect(line).toMatch(/^"?'=/)
})
