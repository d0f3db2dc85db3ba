/*
 * Checks how command output is cut down for reading and how a command line is wrapped to report
 * its exit. Output goes into a KeptOutput piece by piece and is read back as one text, while
 * shortOutput takes a finished text. Both cut by UTF-16 units but must not split an emoji.
 */
import { expect, test } from 'vitest'
import { KeptOutput, shortOutput } from './command-output'
import { windowsPowerShell, withExitCode } from './powershell'

test('of very much output the beginning and the end are kept, in whole characters', () => {
  const output = new KeptOutput()
  output.add('first')
  // An emoji takes two units, so 10,001 repeats of three units make an odd 30,003 and cuts can
  // fall inside a pair.
  for (let i = 0; i < 300; i++) output.add('👍x'.repeat(10_001))
  expect(output.written).toBe(5 + 300 * 30_003)
  expect(output.text.length).toBeLessThan(8_000_100)
  expect(output.text).toMatch(/^first👍x.*…（中间输出过长已省略）….*👍x$/su)
  expect(output.text).not.toMatch(/\p{Surrogate}/u)
  expect(output.end(4)).toBe('x👍x')
})

test('in shortened output the lines that speak of failures stay, with the place where each can be read', () => {
  expect(shortOutput('a'.repeat(16_000), 'b1')).toHaveLength(16_000)
  // 18,000 units less 3 and 3 gives 17,994, though each side has room for just one whole emoji.
  expect(shortOutput('👍'.repeat(9000), 'b1', { head: 3, tail: 3 })).toMatch(/^👍\n…（省略 17994 字）… \[.*\]\n👍$/)

  // Passing lines that hold words of failure: they must not crowd out the real failures.
  const passed = Array.from({ length: 600 }, (_, i) => [
    `  ✓ throws error ${i}`,
    `ok ${i} - fails`,
    `test error_${i} ... ok`,
    `test_error_${i} PASSED [1%]`,
    `--- PASS: TestFail${i} (0.00s)`,
  ]).flat()
  const failed = ['✕ divides by zero', '--- FAIL: TestSplit (0.00s)', 'AssertionError: expected 2 to be 3']
  const output = [...passed, ...failed, failed[0], ...passed].join('\n')
  const short = shortOutput(output, 'b1', { from: 7 })
  for (const line of failed) expect(short).toContain(`\n${output.indexOf(line)}: ${line}\n`)
  // The first failure occurs twice in the output but may be shown once, at its first position.
  expect(short.split('✕')).toHaveLength(2)
  expect(shortOutput('Error 1\n'.repeat(99_000) + [...Array(9000).keys()].join(' failed\n'), 'b1').length).toBeLessThan(
    25_000,
  )
})

test('of a line that is drawn again and again only the last stays, wherever the output is cut', () => {
  const written = 'Start\r\n\r 10%\r 20%\r100%\nLoading\rDone\r\r\n1/2\r2/2\r'
  for (const size of [1, 2, 5, 1000]) {
    const output = new KeptOutput()
    // Pieces of one character part \r from \n, so a final \r must wait for what follows: line end
    // or redraw.
    for (let i = 0; i < written.length; i += size) output.add(written.slice(i, i + size))
    expect(output.text, `pieces of ${size}`).toBe('Start\r\n100%\nDone\r\r\n2/2\r')
    expect(output.written).toBe(output.text.length)
  }
  const endless = new KeptOutput()
  for (let i = 0; i < 10_000; i++) endless.add('0123456789')
  expect(endless.text).toHaveLength(100_000)
})

test('Windows PowerShell runs a chain as long as its parts succeed, and each tells how it ended', () => {
  // Line one is the command, line two the check after each part, and the rest closes the script.
  const [, judge, ...end] = withExitCode('a', 'pwsh.exe').split('\n')
  const cases = {
    'a && b && c': ['a', 'b', 'c'],
    'echo "a && b" && c': ['echo "a && b"', 'c'],
    "echo 'a && b'": ["echo 'a && b'"],
    'a && b || c': ['a && b || c'],
    'a &&': ['a &&'],
    // A remark would take with it what follows in its line.
    'a && b # why': ['a', 'b # why'],
    // What stands in a text stays there.
    "echo @'\nit's &&\n'@ && b": ["echo @'\nit's &&\n'@", 'b'],
    'echo “a && b” "`" && c" && d': ['echo “a && b” "`" && c"', 'd'],
  }
  for (const [command, [first, ...rest]] of Object.entries(cases)) {
    const others = rest.map(part => `if ($tavrinOk) { ${part}\n${judge} }`)
    expect(withExitCode(command, windowsPowerShell)).toBe([first, judge, ...others, ...end].join('\n'))
  }
  expect(withExitCode('a && b', 'pwsh.exe')).toMatch(/^a && b\n/)
})
