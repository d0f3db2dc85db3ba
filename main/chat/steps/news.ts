import { randomId } from '../../../shared/basics/random-id'
import { ownNote } from '../../../shared/model-texts/own-notes'
import { deliversNews } from '../requests/cause'
import { perTurn, type RunningTurn } from '../state/running-turn'

/** Gives the model what has come in since the last round: mail from agents, news of background work, the user's words. */
export function hearNews(turn: RunningTurn): void {
  const before = turn.messages
  hearAll(turn)
  if (turn.messages !== before) turn.repeats.forget() // "try again, I've started it now"
}

function hearAll(turn: RunningTurn): void {
  if (turn.sub) readMail(turn, turn.sub.agent.inbox.splice(0))
  else if (!turn.isMedia) hearBackgroundWork(turn)
  hearUndone(turn)
  if (turn.step === 0) return
  turn.hearUser(turn.engine.steering.take(turn.request.requestId))
}

function hearUndone(turn: RunningTurn): void {
  tellUndone(turn, turn.engine.undone.take(turn))
}

/** `lines`: what each call has come to. */
export function tellUndone(turn: RunningTurn, lines: readonly string[]): void {
  if (lines.length === 0 || turn.isMedia) return
  const heading =
    "[Tavrin: the user has just undone or restored this. Don't do it again unless they ask. It now stands so:"
  turn.dialogue.addNote(ownNote(`${heading}\n${lines.map(line => `- ${line}`).join('\n')}]`))
}

function readMail(turn: RunningTurn, mail: NonNullable<RunningTurn['sub']>['agent']['inbox']): void {
  for (const { from, text, note } of mail) {
    turn.dialogue.addNote(note ? text : ownNote(`[Message from ${from}]: ${text}`))
    turn.emit(note ? { type: 'agent_note', notes: [note] } : { type: 'steer', id: `m${randomId(12)}`, text, from })
  }
}

/** A turn may have been started just to deliver news: then the page shows the first ones already. */
const newsOf = perTurn(turn => ({ shown: !turn.sub && deliversNews(turn.words) }))

function hearBackgroundWork(turn: RunningTurn): void {
  const news = newsOf(turn)
  const { notes: desk } = turn.engine
  const notes = desk.take(turn.request)
  if (notes.length === 0) return
  turn.dialogue.addNote(desk.format(notes))
  if (!news.shown) turn.emit({ type: 'agent_note', notes: notes.map(desk.view) })
  news.shown = false
}
