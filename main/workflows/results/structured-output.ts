import { createContext, runInContext } from 'node:vm'
import { translate } from '../../../shared/texts/translate'
import type { FunctionTool, ToolResult } from '../../../shared/tools/tool'
import type { ToolName } from '../../../shared/tools/tool-facts'
import { failedCall } from '../../../shared/tools/tool-failure'
import type { SubRun, ToolOffer, WorkflowAnswer } from '../../chat'
import { type Schema, validateJsonSchema } from './json-schema'

/** The tool with which an agent hands back a result of the form that its script asked for. */
export function offerStructuredOutput(sub: SubRun, answer: WorkflowAnswer, schema: Schema): ToolOffer {
  return {
    tools: [structuredOutputToolDef(schema)],
    repeatable: true, // the tries are counted here
    async run({ args }) {
      const result = takeResult(args, answer, schema)
      if (result.ok || answer.error) sub.end = true
      return result
    },
  }
}

/** A tool's arguments are always an object, and services refuse one that is described as a choice. */
function needsValueWrapper(schema: Schema): boolean {
  const { type, properties } = schema
  const isObject = type === 'object' || (type === undefined && properties !== undefined)
  return !isObject || ['anyOf', 'oneOf', 'allOf', 'enum', 'not'].some(keyword => keyword in schema)
}

function structuredOutputToolDef(schema: Schema): FunctionTool {
  const { $defs, definitions } = schema // references to them begin at the top
  const wrapper = { properties: { value: schema }, required: ['value'], $defs, definitions }
  const parameters = needsValueWrapper(schema) ? wrapper : schema
  return {
    type: 'function',
    function: {
      name: 'structured_output' satisfies ToolName,
      description:
        'Hand back your result, as structured data matching the schema of these parameters. Call it once, when you are done.',
      parameters: { ...parameters, type: 'object' },
    },
  }
}

function takeResult(args: Record<string, unknown>, answer: WorkflowAnswer, schema: Schema): ToolResult {
  const value = needsValueWrapper(schema) ? args.value : args
  const errors = faultsOf(value, schema).join('; ')
  if (!errors) {
    answer.value = value
    return { ok: true, text: 'Result handed back. You are done.', meta: { kind: 'other' } }
  }
  const mostTries = Math.max(0, Number(process.env.MAX_STRUCTURED_OUTPUT_RETRIES)) || 5
  if (++answer.tries >= mostTries) {
    answer.error = `its result didn't match the schema after ${answer.tries} tries — the last time: ${errors}`
  }
  const text = answer.error
    ? `Error: ${errors}. No more tries.`
    : `Error: the result doesn't match the schema — ${errors}. Fix it and call structured_output again.`
  return failedCall(text, translate('结果和格式要求不符'))
}

const stopwatch = createContext({ work: null })

/** A script's pattern may take years over a text. Only our own code runs here: the context is for its time limit. */
function faultsOf(value: unknown, schema: Schema): string[] {
  if (value === undefined) return ['$: missing "value"']
  stopwatch.work = () => validateJsonSchema(value, schema)
  try {
    return runInContext('work()', stopwatch, { timeout: 500 })
  } catch {
    return ['$: too intricate to be checked against the schema']
  } finally {
    stopwatch.work = null
  }
}
