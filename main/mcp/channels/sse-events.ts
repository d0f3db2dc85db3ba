import { isRecord, jsonIn } from '../../../shared/basics/values'
import { translate } from '../../../shared/texts/translate'
import { LineCutter, longestLine } from '../../models'
import { type Fields, McpError } from './json-rpc'

export interface SseEvent {
  event: string
  data: string
}

/** The events of a text/event-stream. Whoever stops reading them ends the connection. */
export async function* readSseEvents(response: Response): AsyncGenerator<SseEvent> {
  let event = 'message'
  let data: string[] = []
  let length = 0
  for await (const line of linesIn(response)) {
    const [, field, value = ''] = /^([^:]*)(?:: ?(.*))?$/s.exec(line.replace(/\r$/, '')) ?? []
    if (field === 'event') event = value || 'message'
    if (field === 'data') data.push(value)
    length += line.length
    if (length > longestLine) throw new McpError(translate('服务发来的内容太长了'))
    if (line.trim() !== '') continue
    if (data.length > 0) yield { event, data: data.join('\n') }
    event = 'message'
    data = []
    length = 0
  }
}

/** What else a stream carries is skipped. */
export async function* messagesIn(events: AsyncIterable<SseEvent>): AsyncGenerator<Fields> {
  for await (const { event, data } of events) {
    const message = event === 'message' && jsonIn(data)
    if (isRecord(message)) yield message
  }
}

/** With an empty one at the end, which some servers forget. */
async function* linesIn({ body }: Response): AsyncGenerator<string> {
  const decoder = new TextDecoder()
  const lines = new LineCutter()
  for await (const bytes of body ?? []) yield* lines.push(decoder.decode(bytes, { stream: true }))
  yield* [lines.end(), '']
}
