import { expect, test } from 'vitest'
import { elideOutput, KeptOutput } from './command-output'
import { chainForPowerShell } from './powershell'

test('of very much output the beginning and the end are kept, in whole characters', () => {
  const output = new KeptOutput()
  for (let i = 0; i < 300_000; i++) output.add('👍x') // 900,000 places
  expect(output.written).toBe(900_000)
  expect(output.text.length).toBeLessThan(350_100)
  expect(output.text).toMatch(/^👍x.*…（中间输出过长已省略）….*👍x$/su)
  expect(output.text).not.toMatch(/\p{Surrogate}/u)

  expect(elideOutput('a'.repeat(16_000))).toHaveLength(16_000)
  expect(elideOutput(`${'a'.repeat(4001)}${'b'.repeat(12_000)}`)).toMatch(/^a{4000}\n…（省略 1 字）…\nb{12000}$/)
  expect(elideOutput('👍'.repeat(9000), 3, 3)).toBe('👍\n…（省略 17994 字）…\n👍')
})

test('of a line that is drawn again and again only the last stays, wherever the output is cut', () => {
  const written = 'Start\r\n\r 10%\r 20%\r100%\nLoading\rDone\r\r\n1/2\r2/2\r'
  for (const size of [1, 2, 5, 1000]) {
    const output = new KeptOutput()
    for (let i = 0; i < written.length; i += size) output.add(written.slice(i, i + size))
    expect(output.text, `pieces of ${size}`).toBe('Start\r\n100%\nDone\r\r\n2/2\r')
    expect(output.written).toBe(output.text.length)
  }
  const endless = new KeptOutput()
  for (let i = 0; i < 10_000; i++) endless.add('0123456789')
  expect(endless.text).toHaveLength(100_000)
})

test('Windows PowerShell runs a chain as long as its parts succeed', () => {
  const cases = {
    'a && b && c': 'a; if ($?) { b; if ($?) { c } }',
    'echo "a && b" && c': 'echo "a && b"; if ($?) { c }',
    "echo 'a && b'": "echo 'a && b'",
    'a && b || c': 'a && b || c',
    'a &&': 'a &&',
    'a && b # why': 'a; if ($?) { b # why\n}',
    // What stands in a text stays there.
    "echo @'\nit's &&\n'@ && b": "echo @'\nit's &&\n'@; if ($?) { b }",
    'echo “a && b” "`" && c" && d': 'echo “a && b” "`" && c"; if ($?) { d }',
  }
  for (const [command, chained] of Object.entries(cases)) expect(chainForPowerShell(command)).toBe(chained)
})
