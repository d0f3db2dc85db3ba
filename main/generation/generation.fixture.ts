/*
 * Starts the chat engine for tests with media tools and direct generation joined to one workshop.
 * After the start, the settings are replaced so that the providers offer the wanted models. A test
 * then calls a tool through a chat message and reads back events, slots and the tool's answer, or
 * waits until background jobs have ended.
 */
import { setTimeout } from 'node:timers/promises'
import { onTestFinished, vi } from 'vitest'
import type { ChatRequest } from '../../shared/chat/chat'
import { attachmentUrl } from '../../shared/chat/conversation'
import type { BackgroundGenEvent, GenJob } from '../../shared/chat/generation'
import type { ChatEvent } from '../../shared/chat/turn-events'
import type { ContentPart } from '../../shared/models/provider-messages'
import type { ModelEntry, ProviderEntry } from '../../shared/models/providers'
import type { MediaGenSettings } from '../../shared/settings/settings'
import { practiceMediaModels } from '../../tests/services/media'
import { startChat } from '../chat/engine.fixture'
import { directGeneration, generationTools, setup } from '.'

interface Options {
  models?: Partial<ModelEntry>[]
  provider?: Partial<ProviderEntry>
  /** Of a real service, whose refusals are practised there. */
  address?: string
  media?: Partial<MediaGenSettings>
  /** The script of a model that is asked in plain words. */
  answer?(asked: string): string
  /** Of an earlier run. */
  dataDir?: string
}

export const patience = { interval: 10 }

/** The chat engine with picture and video models at the practice service. Its waits take a hundredth of their time. */
export async function startGenerating({
  models = practiceMediaModels,
  provider,
  media,
  answer,
  address,
  dataDir,
}: Options = {}) {
  const pauses: number[] = []
  // Notes the full time asked for before waiting a hundredth of it, so that a test can check a
  // pause of 5000 ms that took 50. An abort rejects the wait at once.
  const pause = (ms: number, signal: AbortSignal) => {
    pauses.push(ms)
    return setTimeout(ms / 100, undefined, { signal })
  }
  const chat = await startChat({
    answer,
    address,
    dataDir,
    setUp(program) {
      const workshop = setup(program, pause)
      return { families: [generationTools(workshop)], generation: directGeneration(workshop) }
    },
  })
  const { service, program, page } = chat
  const { current } = program.settings
  // The model's own fields come last, so a test can switch off `vision` or give another id; a
  // model without an id is called "practice-video".
  const entries = models.map(model => ({ id: 'practice-video', enabled: true, vision: true, ...model }))
  const providers = service.settings.providers.map(one => ({ ...one, models: entries, ...provider }))
  // Asking first and working in the background are off unless `media` turns them on, so that by
  // default a call runs through within its answer.
  program.settings.replace({
    ...current,
    providers,
    media: { ...current.media, ask: false, background: false, ...media },
  })
  onTestFinished(() => program.conversations.deleteConversation('conversation')) // ends what still runs

  const listed = async () => (await page.invoke('gen:bg:list')) as BackgroundGenEvent[]
  return {
    ...chat,
    pauses,
    listed,
    jobs: service.media.jobs,
    /** One call of a tool, with media attached to the user's message. */
    async call(tool: string, args: object, request: Partial<ChatRequest> = {}, attached: ContentPart[] = []) {
      const text = `#call ${tool} ${JSON.stringify(args)}`
      const events = await chat.ask(text, {
        messages: [{ role: 'user', content: [{ type: 'text', text }, ...attached] }],
        ...request,
      })
      // The tool's result is read from the last request the service received, since it goes back
      // to the model there. If no tool message was sent, `text` is "undefined".
      const result = service.requests.at(-1)?.body.messages.findLast(({ role }) => role === 'tool')
      return {
        events,
        slots: slotsIn(events),
        text: String(result?.content),
        meta: events.findLast(event => event.type === 'tool_end')?.meta,
      }
    },
    /** The background jobs, once so many have ended. */
    ended: (count = 1) =>
      vi.waitUntil(async () => {
        const ended = (await listed()).filter(event => event.ended)
        // The count must be met exactly: an array, even an empty one, ends the waiting, while
        // `false` has it try again. With two ended jobs, `ended(1)` goes on waiting until it times
        // out.
        return ended.length === count && ended
      }, patience),
    stored: async (name: string, bytes: Uint8Array) =>
      attachmentUrl(await program.attachments.saveAttachment(name, bytes)),
    pathOf: (src = '') => program.attachments.attachmentPathOfRef(src) ?? '',
  }
}

/** As the page folds the events. */
export function slotsIn(events: ChatEvent[]): Partial<GenJob>[] {
  const slots: Partial<GenJob>[] = []
  // Later events of an index only overwrite the fields they carry. A status "running" followed by
  // a `src` leaves both in the slot. An index without an event stays a hole in the array.
  for (const event of events) if (event.type === 'gen_job') slots[event.index] = { ...slots[event.index], ...event.job }
  return slots
}

export const picturePart = (url: string): ContentPart => ({ type: 'image_url', image_url: { url } })

export const lookingPower = {
  mode: 'full',
  window: 100_000,
  foldAt: 0.8,
  steps: 9,
  workSteps: 9,
  budget: 0,
  see: true,
  check: 1,
} as const
