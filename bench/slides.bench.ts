/*
 * Has the running program make slide decks through calls of its make_slides tool and times the
 * stages of each. Three decks are made: ten built-in layouts, eight slides on a template file, and
 * two slides with large videos. For the last one a small script, loaded into the main process at
 * its start, also reports the longest pause of the event loop. The first call is kept apart from
 * the later ones, as it also bears what is started or read once.
 */
import { execFileSync } from 'node:child_process'
import { copyFileSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { everyLayout } from '../main/slides/deck/deck.fixture'
import { attachmentUrl } from '../shared/chat/conversation'
import type { MediaItem } from '../shared/media/media-item'
import { type RunningProgram, startProgram } from '../tests/program/program'
import { startModelService } from '../tests/services/model'
import { companyDeck } from './company-deck'
import { median, ms, row } from './measure'
import { timeCall } from './time-call'

const layouts = [
  'title',
  'agenda',
  'bullets',
  'figure',
  'table',
  'equation',
  'chart',
  'cards',
  'metrics',
  'end',
] as const
/**
 * One slide for each name, with the content that the fixture has for that layout.
 */
const tenSlides = layouts.map(layout => ({ layout, ...everyLayout[layout] }))

/** Loaded into the main process: on a signal it tells its longest pause since the last one. */
const pauseWatch = `import { monitorEventLoopDelay } from 'node:perf_hooks'
const delays = monitorEventLoopDelay({ resolution: 1 })
delays.enable()
process.on('SIGUSR2', () => { console.log('longest pause', delays.max / 1e6); delays.reset() })`

/** From the model's call to the finished card, in the whole program. */
export async function main(): Promise<void> {
  const service = await startModelService()
  const program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' },
    env: { NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(pauseWatch)}` },
  })
  const make = (args: object, sent?: Parameters<typeof timeCall>[4]) =>
    timeCall(program, service.baseURL, 'make_slides', args, sent)
  try {
    // Calls make four times. The rows show the median of the last three, and the first whole time
    // is returned, so that the caller can print it below them.
    const measure = async (what: string, make: () => Promise<Record<string, number>>) => {
      const first = await make()
      const later = [await make(), await make(), await make()]
      // A stage that a later run lacks counts as 0 there.
      const middle = (stage: string) => ms(median(later.map(stages => stages[stage] ?? 0)))
      row(what, middle('whole'))
      // The names of the stages come from the first run, so a stage that appears only later gets
      // no row.
      for (const stage of Object.keys(first).filter(name => name !== 'whole')) row(`  ${stage}`, middle(stage))
      return ms(first.whole ?? 0)
    }
    const first = await measure('Ten slides, from the call to the card', () => make({ slides: tenSlides }))
    row('  the first deck, which starts the hidden browser', first)

    // The media item refers to the file by its attachment name, so it has to lie in the program's
    // attachments before the call.
    copyFileSync(join(import.meta.dirname, 'company.pptx'), attachmentAt(program, 'company.pptx'))
    const ref = attachmentUrl('company.pptx')
    const media: MediaItem[] = [{ id: 't1', kind: 'template', name: 'company.pptx', ref, from: 'user' }]
    const onTemplate = () => make({ slides: companyDeck, template: 't1' }, { media })
    row('  the first one', await measure("Eight slides on a company's own file", onTemplate))

    const videos = ['v1', 'v2'].map(id => largeVideo(program, id))
    // Asked only to reset the record: the starts and decks before would otherwise count in the
    // pause that is read after the video deck.
    await longestPause(program)
    const slides = videos.map(({ id }) => ({ layout: 'image', video: id }))
    const { whole = 0 } = await make({ slides }, { media: videos })
    row('A deck with 300 MB of video', ms(whole))
    row('  longest pause of the main process', ms(await longestPause(program)), '', '50 ms')
  } finally {
    await program.stop()
    service.stop()
  }
}

const attachmentAt = ({ root }: RunningProgram, name: string) => join(root, 'orva-data/attachments', name)

/** A short clip, filled up to 150 MB. */
function largeVideo(program: RunningProgram, id: string): MediaItem {
  const name = `video-${id}.mp4`
  const path = attachmentAt(program, name)
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'testsrc2=d=3:s=1920x1080', '-pix_fmt', 'yuv420p', path])
  // Truncating to more than the file's length appends zeros. Two such files make the 300 MB,
  // without encoding that much.
  truncateSync(path, 150e6)
  return { id, kind: 'video', ref: attachmentUrl(name), from: 'user' }
}

/**
 * Sends SIGUSR2, on which the loaded script prints its longest pause in ms and starts afresh. The
 * answer comes through the log, so this counts the lines that are there already and waits for one
 * more. Calls must not overlap, or one could take the other's answer.
 */
async function longestPause(program: RunningProgram): Promise<number> {
  const told = () => [...program.log().matchAll(/longest pause ([\d.]+)/g)]
  const before = told().length
  program.process.kill('SIGUSR2')
  while (told().length === before) await wait(20)
  return Number(told().at(-1)?.[1])
}
