import type { TurnEvent } from '../../../shared/chat/turn-events'
import { termsOf } from '../../../shared/tools/leave'
import type { OwnStep } from '../../../shared/tools/tool-facts'
import type { Engine } from '../engine'
import type { Asker } from '../requests/approvals'
import type { ToolCard } from '../tool-family'
import type { OwnCard, Turn } from '../turn'

/** What of a running turn its cards need. */
interface CardOwner extends Pick<Turn, 'request' | 'sub' | 'convId' | 'signal' | 'emit'> {
  readonly engine: Pick<Engine, 'approvals'>
  readonly step: number
  readonly wasDenied?: boolean
  noteFiles(card: object): void
}

/** The card of a call that the page has been told of. */
export function toolCard(turn: CardOwner, id: string): ToolCard {
  const { approvals } = turn.engine
  const asker = askerOf(turn)
  const tell = (event: TurnEvent) => turn.emit(event)
  return {
    id,
    approve(request) {
      if ('image' in request) turn.noteFiles([request.image]) // no card keeps a question that was cut off
      return approvals.approve(asker, id, request)
    },
    choose: request => approvals.ask(asker, id, request),
    show: meta => tell({ type: 'tool_meta', id, meta }),
    update: meta => tell({ type: 'tool_update', id, meta }),
    output: text => tell({ type: 'tool_output', id, text }),
  }
}

/** Opens a card that no call of the model stands for. */
export function openOwnCard(turn: CardOwner, name: OwnStep, args: Record<string, unknown>): OwnCard {
  const id = `${name}_${turn.step}_${Date.now().toString(36)}`
  turn.emit({ type: 'tool_start', id, name, args: JSON.stringify(args) })
  return {
    ...toolCard(turn, id),
    end: (ok, meta, denied) => turn.emit({ type: 'tool_end', id, ok, meta, ...(denied && { denied }) }),
  }
}

function askerOf(turn: CardOwner): Asker {
  const { request, convId, signal, wasDenied } = turn
  const { taskId } = termsOf(turn)
  const { requestId } = request
  return { requestId, taskId, convId, afterDenial: wasDenied, signal, emit: event => turn.emit(event) }
}
