// The records of an edit from what a model wrote. What can't be read is absent, and so has its default.

import { asText, clamp, fieldsOf, finiteNumber, isRecord, oneOf } from '../../../shared/basics/values'
import {
  clipFits,
  type EditClip,
  type EditMusic,
  type EditOutput,
  type EditOverlay,
  type EditText,
  framePositions,
  outputFormats,
  textAnimations,
  textStyles,
  videoQualities,
  videoTransitions,
} from '../../../shared/studio/edit-spec'
import type { SubtitleCue } from '../../../shared/tools/tool-cards'

export type Fields = Record<string, unknown>

export function listOf(value: unknown): Fields[] {
  return Array.isArray(value) ? value.map(fieldsOf) : []
}

export function clipOf(given: Fields, src: string, kind: EditClip['kind']): EditClip {
  // `src` and `kind` are the caller's, so what the model wrote under those names is dropped.
  // Nothing but a literal true sets `mute` or `zoom`. A bare transition such as "wipe-left" is
  // wrapped as its `type` and gets the usual duration.
  return {
    src,
    kind,
    ...numbers(given, 'start', 'end', 'duration', 'speed', 'volume', 'fade_in', 'fade_out'),
    mute: given.mute === true || undefined,
    zoom: given.zoom === true || undefined,
    fit: oneOf(clipFits, given.fit),
    crop: isRecord(given.crop) ? cropOf(given.crop) : undefined,
    transition: transitionOf(isRecord(given.transition) ? given.transition : { type: given.transition }),
  }
}

/** "50%" is read as 50, which is no fraction. */
function cropOf(given: Fields): Crop {
  // A side that isn't given takes its usual value: {w:0.4,h:0.4} is a piece at the upper left,
  // from x 0 and y 0. The range is tested in `isSoundCrop`, not here.
  const side = (name: keyof Crop, usual: number) => finiteNumber(Number.parseFloat(asText(given[name]))) ?? usual
  return { x: side('x', 0), y: side('y', 0), w: side('w', 1), h: side('h', 1) }
}

/** It has fractions, and leaves something of the picture. */
export const isSoundCrop = ({ x, y, w, h }: Crop) => Math.max(x, y) < 1 && Math.max(w, h) <= 1 && Math.min(w, h) > 0

type Crop = NonNullable<EditClip['crop']>

function transitionOf(given: Fields): EditClip['transition'] {
  const type = oneOf(videoTransitions, given.type)
  // An unknown type drops the transition together with its duration. A known one lasts 0.1 to 3
  // seconds, so 10 becomes 3.
  return type && { type, duration: clamp(finiteNumber(given.duration) ?? 0.6, 0.1, 3) }
}

export function textsOf(value: unknown): EditText[] {
  // The cut to 40 comes before the filter, so blank entries use up places.
  const worded = listOf(value).slice(0, 40).filter(hasText)
  return worded.map(given => {
    // In seconds: a start of 5 with no end gives 8, and an end of 4 is moved to 5.2.
    const { start = 0, end = start + 3, size } = numbers(given, 'start', 'end', 'size')
    return {
      text: given.text.slice(0, 400),
      start: Math.max(0, start),
      end: Math.max(start + 0.2, end),
      size,
      style: oneOf(textStyles, given.style),
      position: oneOf(framePositions, given.position),
      color: typeof given.color === 'string' && given.color.length < 40 ? given.color : undefined,
      animate: oneOf(textAnimations, given.animate),
      font: oneOf(['serif'], given.font),
    }
  })
}

export function overlayOf(given: Fields, src: string): EditOverlay {
  // With no end given, 1,000,000 seconds reaches past the end of an ordinary edit. `look` has
  // width and opacity just where they could be read.
  const { start = 0, end = 1_000_000, ...look } = numbers(given, 'start', 'end', 'width', 'opacity')
  return { src, start: Math.max(0, start), end, position: oneOf(framePositions, given.position), ...look }
}

export function musicOf(given: Fields, src: string): EditMusic {
  // Unlike `mute` of a clip, false is kept apart from absent here.
  const flag = (value: unknown) => (typeof value === 'boolean' ? value : undefined)
  const times = numbers(given, 'volume', 'start', 'end', 'offset', 'fade_in', 'fade_out')
  return { src, ...times, loop: flag(given.loop), duck: flag(given.duck) }
}

export function cuesOf(value: unknown[]): SubtitleCue[] {
  return listOf(value)
    .filter(hasText)
    .map(given => {
      // A cue without an end gets 0 and so falls to the filter below, as its start is at least 0.
      // The limit of 2000 counts what is left after that.
      const { start = 0, end = 0 } = numbers(given, 'start', 'end')
      return { start: Math.max(0, start), end, text: given.text.slice(0, 300) }
    })
    .filter(({ start, end }) => end > start)
    .slice(0, 2000)
}

export function outputOf(given: Fields): EditOutput {
  // Zero, a negative number and 0.4, which rounds to 0, count as not given; 1279.6 becomes 1280.
  const whole = (value: unknown) => Math.max(0, Math.round(finiteNumber(value) ?? 0)) || undefined
  return {
    format: oneOf(outputFormats, given.format) ?? 'mp4',
    width: whole(given.width),
    height: whole(given.height),
    aspect: typeof given.aspect === 'string' ? given.aspect : undefined,
    fps: whole(given.fps),
    quality: oneOf(videoQualities, given.quality),
  }
}

function hasText(given: Fields): given is Fields & { text: string } {
  return typeof given.text === 'string' && given.text.trim() !== ''
}

/** "1:05" → 65. Taken for no number, the whole video would be used in place of a piece. */
function clockSeconds(value: unknown): number | undefined {
  // "1:02:03.5" gives 3600 + 120 + 3.5 = 3723.5. Without a match the empty list leaves `minutes`
  // undefined.
  const [, hours = 0, minutes, seconds] = /^\s*(?:(\d+):)?(\d+):(\d+(?:\.\d+)?)\s*$/.exec(asText(value)) ?? []
  return minutes && seconds ? Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds) : undefined
}

/** Those of the named fields that are numbers. */
function numbers<Name extends string>(given: Fields, ...names: Name[]): Partial<Record<Name, number>> {
  // A name that can't be read gets no key, so a caller's default applies and a spread adds
  // nothing. 0 is a value and has to stay, hence `??` and the check against undefined.
  const found: Partial<Record<Name, number>> = {}
  for (const name of names) {
    const value = finiteNumber(given[name]) ?? clockSeconds(given[name])
    if (value !== undefined) found[name] = value
  }
  return found
}
