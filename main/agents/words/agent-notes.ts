/*
 * Turns notes about agents and background tasks into two forms: a text for the assistant that
 * started the work, and a short view for the user. The text opens with a headline picked by kind
 * and task, then gives each note a tagged block, in the order received. Labels lose their quotes
 * and angle brackets on the way into a tag. Nothing is kept between calls.
 */
import type { AgentNote, AgentNoteView } from '../../../shared/agents'
import { ownNote } from '../../../shared/model-texts/own-notes'
import { asData } from './as-data'

type Note = Omit<AgentNote, 'id'>

/** All notes as one message for the assistant that started the work: a line that says what it is, and a block for each. */
export function formatAgentNotes(notes: Note[]): string {
  const headline = notes.length === 1 && notes[0] ? headlineOf(notes[0]) : headlineOfMany(notes)
  return [
    ownNote(
      `[Tavrin: ${asData(headline)} — this is not a message from the user. Use it for the task; the user hasn't seen it.]`,
    ),
    ...notes.map(blockOf),
  ].join('\n')
}

/** What the user gets to see of it. */
export function agentNoteView({ agent, label, kind, teammate, task, code, text, partial }: Note): AgentNoteView {
  // Fields that don't apply are left out altogether. The code is compared with undefined, so an
  // exit code of 0 still shows. Only a monitor event brings text: its first line, cut at 120
  // characters.
  return {
    agent,
    label,
    kind,
    ...(teammate && { teammate }),
    ...(partial && { partial }),
    ...(task && { task }),
    ...(code !== undefined && { code }),
    ...(task === 'monitor' && kind === 'event' && { text: text.split('\n')[0]?.slice(0, 120) ?? '' }),
  }
}

function headlineOfMany(notes: Note[]): string {
  // These three kinds count as team news even without the teammate flag. One note of another sort,
  // such as a monitor event, is enough for the wider wording.
  return notes.every(({ kind, teammate }) => teammate || ['idle', 'plan', 'shutdown'].includes(kind))
    ? 'news from your teammates'
    : 'news from your sub-agents and background tasks'
}

function headlineOf({ kind, task, label, teammate, partial }: Note): string {
  if (kind === 'idle') return `your teammate "${label}" has gone idle`
  if (kind === 'plan') {
    return `your teammate "${label}" made its plan (approved automatically: it is carrying it out now)`
  }
  if (kind === 'shutdown') return `news about your teammate "${label}" shutting down`
  if (task === 'workflow') {
    const started = `the workflow "${label}" you started`
    // Has to come before the check for done, or a workflow with missing parts would be announced
    // as finished.
    if (partial) return `${started} has ended, but not all of its agents did their part — its result`
    if (kind === 'done') return `${started} has finished — its result`
    return `${started} ${kind === 'stopped' ? 'was stopped' : 'failed'}`
  }
  if (task === 'monitor')
    return kind === 'event' ? 'a monitor you started saw something' : 'a monitor you started has ended'
  if (task === 'command') return 'a command running in the background has ended'
  if (kind === 'message') return teammate ? `a message from your teammate "${label}"` : 'a message from a sub-agent'
  return `a sub-agent working in the background has ${partial ? 'ended before it was done' : 'finished'}`
}

/** What agents write was made harmless where it was written, before warnings of ours were added to it. */
function blockOf(note: Note): string {
  const [tag, attributes] = tagOf(note)
  const written = Object.entries(attributes).map(([name, value]) => ` ${name}="${value}"`)
  return `<${tag}${written.join('')}>\n${note.task ? asData(note.text) : note.text}\n</${tag}>`
}

function tagOf(note: Note): [tag: string, attributes: Record<string, string | number>] {
  const { kind, task, agent: id, code, teammate, partial } = note
  const name = asData(attributeText(note.label))
  // Partial outranks the kind: a note of kind done with partial set gets "incomplete", without it
  // "completed". Other kinds, such as stopped, stand as they are.
  const status = partial ? 'incomplete' : kind === 'done' ? 'completed' : kind
  if (kind === 'idle') return ['teammate-idle', { name, id }]
  if (kind === 'plan') return ['teammate-plan', { name, id, approved: 'true' }]
  if (kind === 'shutdown') return ['teammate-shutdown', { name, id }]
  if (kind === 'message' && teammate) return ['teammate-message', { from: name, id }]
  if (task === 'workflow') return ['workflow-result', { id, name, status }]
  // Must precede the general task case below, which would make a task-notification of the event.
  if (task === 'monitor' && kind === 'event') return ['monitor-event', { id, name }]
  if (task) return ['task-notification', { id, type: task, name, status, ...(code != null && { exit_code: code }) }]
  if (kind === 'message') return ['agent-message', { from: id, name }]
  return ['agent-result', { id, name, status }]
}

/** A label can't end its attribute or tag. */
function attributeText(text: string): string {
  // A label such as say "hi" <b> becomes say 'hi' b.
  return text.replaceAll('"', "'").replace(/[<>]/g, '')
}
