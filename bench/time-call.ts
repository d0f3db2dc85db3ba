/*
 * Starts one chat turn in the program's page that makes the practice model call a single tool, and
 * adds up the time between the events of that call. Each `tool_meta` closes the stage that the one
 * before it opened, until `tool_end` closes the last and settles the promise.
 */
import { randomId } from '../shared/basics/random-id'
import type { ChatRequest } from '../shared/chat/chat'
import type { StudioProgress } from '../shared/tools/tool-cards'
import type { RunningProgram } from '../tests/program/program'

/** Has the practice model call a tool. Answers milliseconds by the stages that its card names, and of the `whole`. */
export function timeCall(
  { page }: RunningProgram,
  baseURL: string,
  tool: string,
  args: object,
  sent: Pick<ChatRequest, 'media'> = {},
): Promise<Record<string, number>> {
  const request: ChatRequest = {
    requestId: randomId(16),
    messages: [{ role: 'user', content: `#call ${tool} ${JSON.stringify(args)} #then #say Done.` }],
    ...{ model: 'practice-large', baseURL, apiKey: 'practice-key', temperature: null, maxTokens: null },
    tools: false,
    folders: [],
    memory: false,
    ...sent,
  }
  return page.evaluate(
    request =>
      new Promise<Record<string, number>>((resolve, reject) => {
        const times: Record<string, number> = {}
        // An empty stage means that no time is being counted, as before the first `tool_meta` or
        // after one without a stage.
        let [stage, since] = ['', 0]
        const stop = window.zivel.onChatEvent(event => {
          if (event.type === 'error') reject(new Error('The turn failed'))
          if (event.type !== 'tool_meta' && event.type !== 'tool_end') return
          const { progress, error } = event.meta as { progress?: StudioProgress; error?: string }
          // With `load` reported at 100 ms, `run` at 130 and the end at 180, this gives load 30,
          // run 50 and whole 80.
          for (const name of stage ? [stage, 'whole'] : []) times[name] = (times[name] ?? 0) + performance.now() - since
          ;[stage, since] = [progress?.stage ?? '', performance.now()]
          if (event.type === 'tool_meta') return
          stop()
          if (event.ok) resolve(times)
          else reject(new Error(error))
        })
        // Sent only after the listener is in place, so that no early event is missed.
        window.zivel.invoke('chat:start', request).catch(reject)
      }),
    request,
  )
}
