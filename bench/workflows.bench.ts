/*
 * Measures three costs of workflows: checking values against JSON schemas, getting from the user's
 * approval to the first agent's request, and answering the window while a script is a heavy
 * burden. The schemas need no program, so they are checked before one is started. The other two
 * share one program and one model service, and both begin their runs through `startRun`, which
 * sends the call and clicks the approval.
 */
import { setTimeout as sleep } from 'node:timers/promises'
import Ajv from 'ajv'
import { validateJsonSchema } from '../main/workflows/results/json-schema'
import { settingsDefaults } from '../shared/settings/settings'
import type { WorkflowRunView } from '../shared/workflows'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { say } from '../tests/program/user'
import { type ModelService, startModelService } from '../tests/services/model'
import { ms, race, row, times } from './measure'

export async function main(): Promise<void> {
  await checkSchemas()
  const service = await startModelService()
  const power = { ...settingsDefaults.power, mode: 'full' } as const
  const settings = { ...service.settings, introSeen: true, autoTitle: false, language: 'en', power } as const
  const program = await startProgram({ settings })
  try {
    const { first } = await race(5, { first: () => untilFirstAgent(program, service) })
    row('A workflow: from approval to its first agent', ms(first), '', '200 ms')
    for (const [what, body] of Object.entries(burdens)) {
      row(`  slowest answer to the window, ${what}`, ms(await slowestAnswer(program, body)), '', '100 ms')
    }
  } finally {
    await program.stop()
    service.stop()
  }
}

const text = { type: 'string' }
const finding = {
  type: 'object',
  properties: { file: { ...text, pattern: '\\.tsx?$' }, line: { type: 'integer', minimum: 1 }, why: text },
  required: ['file', 'line'],
  additionalProperties: false,
}
/**
 * With the 25 values below, these nine schemas make 225 verdicts.
 */
const schemas = [
  finding,
  { type: 'array', items: finding, minItems: 1, maxItems: 2 },
  { type: 'object', properties: { findings: { type: 'array', items: finding } }, required: ['findings'] },
  { type: 'object', additionalProperties: { type: 'number', exclusiveMinimum: 0, maximum: 1 } },
  { type: ['string', 'null'], minLength: 2, maxLength: 5 },
  { enum: ['low', 'high', 1, null, { line: 1, file: 'a.ts' }] },
  { anyOf: [finding, { const: false }] },
  { oneOf: [{ type: 'integer' }, { type: 'number', exclusiveMaximum: 2 }] },
  { allOf: [text, { pattern: '^\\p{L}+$' }] },
]
const found = { file: 'a.ts', line: 1 }
/**
 * Many values lie close to a limit. 1 fails `oneOf`, as it is both an integer and a number below
 * 2, while 1.5 and 3 each match one branch. `found` equals the object in `enum` though its keys
 * stand in another order.
 */
const values = [
  ...[null, true, false, 0, 1, 1.5, 3, '', 'low', '湖面', 'too long a text', {}, { a: 0.5 }, { a: 0 }],
  ...[found, { ...found, line: 0 }, { ...found, file: 'a.js' }, { ...found, more: 1 }, { file: 'a.ts' }],
  ...[[], [found], [found, found, found], [found, 1], { findings: [found] }, { findings: [{ line: '1' }] }],
]

/** Every script brings new schemas, so each is seen for the first time. */
async function checkSchemas(): Promise<void> {
  const ajv = new Ajv({ strict: false })
  const ours = () => schemas.flatMap(schema => values.map(value => validateJsonSchema(value, schema).length === 0))
  const theirs = () =>
    schemas.flatMap(schema => {
      // ajv keeps compiled schemas by object, so only a copy is compiled again in each round.
      const matches = ajv.compile(structuredClone(schema))
      return values.map(value => matches(value))
    })
  const verdicts = theirs()
  // Both functions go through schemas and values in the same order, so `i` means the same pair in
  // each.
  const same = ours().filter((verdict, i) => verdict === verdicts[i]).length
  const time = await race(20, { ours, theirs })
  row(
    `${verdicts.length} results checked against new schemas`,
    ms(time.ours),
    `${times(time.ours, time.theirs)} ajv`,
    '1',
  )
  row('  the same verdicts', `${same} of ${verdicts.length}`, '', 'all')
}

/** Answers when the user approved, by the clock. */
async function startRun({ page }: RunningProgram, body: string): Promise<number> {
  const script = `export const meta = { name: 'bench' }\n${body}`
  await page.keyboard.press('Control+n')
  await say(page, `#call workflow ${JSON.stringify({ script })}`)
  return page
    .locator('.approve-acts button')
    .first()
    .evaluate((button: HTMLElement) => {
      // Click and clock follow each other inside the page, with no round trip between them. It is
      // `Date.now` because the caller subtracts the time in another process, where
      // `performance.now` counts from another start.
      button.click()
      return Date.now()
    })
}

async function untilFirstAgent(program: RunningProgram, { requests }: ModelService): Promise<number> {
  // Empties the service's own array in place. A `#hang` request left from an earlier round would
  // end the wait at once.
  requests.length = 0
  const approved = await startRun(program, "await agent('#hang')")
  while (!requests.some(({ body }) => body.messages.at(-1)?.content === '#hang')) await sleep(1)
  return Date.now() - approved
}

/**
 * The first three have no end of their own. In the third, the appended length makes each string of
 * a million characters a new one. In the last, each of the 1000 agents gets a task of 5200
 * characters, followed by its index.
 */
const burdens = {
  'endless loop': 'await null; for (;;);',
  'endless log': 'await null; for (;;) log("x".repeat(4000))',
  'full memory': 'await null; const all = []; for (;;) all.push("x".repeat(1e6) + all.length)',
  '1,000 agents':
    'await parallel(Array.from({ length: 1000 }, (_, i) => () => agent("A long task. ".repeat(400) + i + " #flood 500")))',
}

/** While the run lasts, at most 20 s. Then it is stopped. */
async function slowestAnswer(program: RunningProgram, body: string): Promise<number> {
  await startRun(program, body)
  return program.page.evaluate(async () => {
    const { invoke } = window.zivel
    let slowest = 0
    let run: WorkflowRunView | undefined
    // `run` is unset on the first pass, so at least one answer is timed.
    for (const end = Date.now() + 20_000; Date.now() < end && !run?.endedAt; ) {
      await new Promise(resolve => setTimeout(resolve, 20))
      const asked = performance.now()
      run = ((await invoke('workflow:list')) as WorkflowRunView[]).at(-1)
      slowest = Math.max(slowest, performance.now() - asked)
    }
    // Awaited but not timed, so that the run is told to stop before the next burden starts.
    await invoke('workflow:do', run?.id, 'stop')
    return slowest
  })
}
