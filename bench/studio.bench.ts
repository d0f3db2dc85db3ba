/*
 * Has the running program edit videos and render animations through tool calls, and times them.
 * The main edit, a title and music over a minute of footage, is set beside ffmpeg doing much the
 * same, in time, size and likeness to the source. Then the same short cut is made from a minute
 * and from an hour, and an animation is rendered with and without transparency. The inputs are
 * made first, outside the measured times, and put into the program's attachments.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { attachmentUrl } from '../shared/chat/conversation'
import type { MediaItem } from '../shared/media/media-item'
import { joined, makeMedia, tone } from '../tests/media/ffmpeg'
import { startProgram } from '../tests/program/program'
import { startModelService } from '../tests/services/model'
import { ms, row, times } from './measure'
import { timeCall } from './time-call'
import { watchFrames } from './watch'

/**
 * Both the program's edit and timeFfmpeg take text and times from here, so the two do the same
 * work.
 */
const title = { text: 'Harbour', start: 1, end: 6 }
const html =
  '<style>h1{font:200px serif;color:#fff;animation:in 3s}@keyframes in{from{opacity:0;translate:0 200px}}</style><h1>Harbour</h1>'

/** From the model's call to the finished card, in the whole program. */
export async function main(): Promise<void> {
  const service = await startModelService()
  const program = await startProgram({
    settings: { ...service.settings, onboarded: true, introSeen: true, language: 'en' },
  })
  const pathOf = (name: string) => join(program.root, 'orva-data/attachments', name)
  // Takes six seconds that begin 20 seconds before the end: 40 to 46 of one minute, 3580 to 3586
  // of sixty. A cut that reads all that comes before would be slower in the hour.
  const timeCut = async (minutes: number) => {
    const small = '-c:v libx264 -preset ultrafast -crf 42 -g 60'
    const minute = await makeMedia('a.mp4', `-f lavfi -i testsrc2=s=1280x720:r=30:d=60 ${tone(440, 60)} ${small}`)
    // One encoded minute is joined to itself, which spares encoding an hour. Each call overwrites
    // long.mp4, so calls must not run side by side.
    writeFileSync(pathOf('long.mp4'), await joined(minute, 'a.mp4', minutes))
    const [start, media] = [
      60 * minutes - 20,
      [{ id: 'v1', kind: 'video', ref: attachmentUrl('long.mp4'), from: 'user' }],
    ]
    const edit = { clips: [{ src: 'v1', start, end: start + 6 }] }
    return (await timeCall(program, service.baseURL, 'edit_video', edit, { media: media as MediaItem[] })).whole ?? 0
  }
  try {
    const footage = `-f lavfi -i testsrc2=s=1920x1080:r=30:d=60 ${tone(440, 60)} -c:v libx264 -preset veryfast`
    writeFileSync(pathOf('clip.mp4'), await makeMedia('clip.mp4', footage))
    writeFileSync(pathOf('tune.mp3'), await makeMedia('tune.mp3', tone(660, 60)))
    const media: MediaItem[] = [
      { id: 'v1', kind: 'video', ref: attachmentUrl('clip.mp4'), from: 'user' },
      { id: 'a1', kind: 'audio', ref: attachmentUrl('tune.mp3'), from: 'user' },
    ]
    const edit = { clips: [{ src: 'v1' }], texts: [title], music: 'a1' }
    // Not awaited yet: it watches the window while the edit runs, and its frames are collected
    // below.
    const frames = program.page.evaluate(watchFrames, 5000)
    const { whole = 0, ...stages } = await timeCall(program, service.baseURL, 'edit_video', edit, { media })
    // Runs after the program's edit is done, so that the two don't compete for the processor.
    const theirs = await timeFfmpeg(pathOf('clip.mp4'), pathOf('tune.mp3'), pathOf('theirs.mp4'))
    const beside = `${times(whole, theirs)} ffmpeg (x264, veryfast)`
    row('A title and music over a minute of 1080p', ms(whole), beside, 'below 1 time')
    for (const [stage, time] of Object.entries(stages)) row(`  ${stage}`, ms(time))
    row('  longest frame of the window meanwhile', ms(Math.max(...(await frames))), '', '50 ms')
    // The program names its result itself, so it is found as the mp4 that is neither input nor
    // ffmpeg's. This has to come before timeCut, whose long.mp4 would match as well.
    const made = readdirSync(pathOf('')).find(name => name.endsWith('.mp4') && !/^(clip|theirs)/.test(name)) ?? ''
    const [ours, others] = [made, 'theirs.mp4'].map(name => factsOf(pathOf(name), pathOf('clip.mp4')))
    row('  size, and likeness to the source', ours ?? '', others)

    // The array waits for the first cut before it starts the second.
    const [minute, hour] = [await timeCut(1), await timeCut(60)]
    row('Six seconds cut from an hour of 720p', ms(hour), `${times(hour, minute)} a cut from a minute`, '1 times')

    for (const transparent of [false, true]) {
      const { whole = 0 } = await timeCall(program, service.baseURL, 'render_animation', {
        html,
        duration: 3,
        transparent,
      })
      // 90 frames for the three seconds, divided by the time in ms: 6,000 ms give 15.0 frames/s.
      row(
        `A 1080p animation${transparent ? ', transparent' : ''}`,
        `${(90_000 / whole).toFixed(1)} frames/s`,
        '',
        '15 frames/s',
      )
    }
  } finally {
    await program.stop()
    service.stop()
  }
}

async function timeFfmpeg(clip: string, tune: string, result: string): Promise<number> {
  // A bare comma would end the filter, so those inside between are escaped.
  const words = `drawtext=text=${title.text}:fontsize=92:fontcolor=white:x=(w-tw)/2:y=(h-th)/2:enable=between(t\\,${title.start}\\,${title.end})`
  const start = performance.now()
  const made = await makeMedia(
    'edit.mp4',
    `-i ${clip} -i ${tune} -filter_complex [0:v]${words};[0:a][1:a]amix -c:v libx264 -preset veryfast -b:v 4665k -c:a libopus`,
  )
  // The clock stops before the result is written to its place for factsOf.
  const time = performance.now() - start
  writeFileSync(result, made)
  return time
}

/** "35.1 MB, 41.2 dB", of ten seconds after the title. */
function factsOf(path: string, source: string): string {
  // The options before each input choose seconds 10 to 20 of both files. The title is gone by
  // second 6, so the pictures should differ by the encoding alone.
  const compared = ['-ss', '10', '-t', '10', '-i', path, '-ss', '10', '-t', '10', '-i', source, '-lavfi', 'psnr']
  // The null output keeps no video; ffmpeg reports the average on stderr.
  const { stderr } = spawnSync('ffmpeg', [...compared, '-f', 'null', '-'], { encoding: 'utf8' })
  const [, likeness = '?'] = stderr.match(/PSNR.* average:([\d.]+)/) ?? []
  return `${(statSync(path).size / 1e6).toFixed(1)} MB, ${Number(likeness).toFixed(1)} dB`
}
