import { type Attributes, el, type Markup, namespaces, schemas, wrap } from '../../../../shared/office/write-xml'
import type { SlideElement } from '../../../../shared/slides/elements'

/** Something that appears on a click. */
export interface BuildEntry {
  step: number
  /** The id of its shape. */
  spid: number
  /** Only these paragraphs of it. */
  paras?: [first: number, last: number]
  kind: 'text' | 'shape' | 'other'
}

export function buildsOf(element: SlideElement, spid: number): BuildEntry[] {
  const kind = element.t === 'text' ? 'text' : element.t === 'rect' || element.t === 'ellipse' ? 'shape' : 'other'
  if (element.step) return [{ step: element.step, spid, kind }]
  if (element.t !== 'text') return []
  const { paras } = element
  return paras.flatMap(({ step }, first): BuildEntry[] => {
    if (!step || paras[first - 1]?.step === step) return []
    let last = first
    while (paras[last + 1]?.step === step) last++
    return [{ step, spid, paras: [first, last], kind }]
  })
}

/** What fades in on which click, and the videos that wait for theirs. */
export function writeTiming(entries: readonly BuildEntry[], videos: readonly number[]): string {
  if (entries.length === 0 && videos.length === 0) return ''
  const steps = [...new Set(entries.map(({ step }) => step))].sort((one, other) => one - other)
  const clicks = steps.map(click => clickGroup(entries.filter(({ step }) => step === click)))
  const root = el(
    'p:cTn',
    { dur: 'indefinite', restart: 'never', nodeType: 'tmRoot' },
    wrap('p:childTnLst', clicks.length > 0 && mainSequence(clicks), ...videos.map(videoNode)),
  )
  let id = 0
  const numbered = root.replaceAll('<p:cTn ', () => `<p:cTn id="${++id}" `)
  return wrap('p:timing', wrap('p:tnLst', wrap('p:par', numbered)), buildList(entries))
}

function mainSequence(clicks: string[]): string {
  const on = (evt: string) => el('p:cond', { evt, delay: 0 }, '<p:tgtEl><p:sldTgt/></p:tgtEl>')
  return el(
    'p:seq',
    { concurrent: 1, nextAc: 'seek' },
    el('p:cTn', { dur: 'indefinite', nodeType: 'mainSeq' }, wrap('p:childTnLst', ...clicks)),
    wrap('p:prevCondLst', on('onPrev')),
    wrap('p:nextCondLst', on('onNext')),
  )
}

function clickGroup(entries: BuildEntry[]): string {
  return together({}, 'indefinite', together({}, 0, ...entries.map((entry, i) => fadeIn(entry, i === 0))))
}

function fadeIn({ spid, paras }: BuildEntry, first: boolean): string {
  const range = paras && wrap('p:txEl', el('p:pRg', { st: paras[0], end: paras[1] }))
  const target = wrap('p:tgtEl', el('p:spTgt', { spid }, range))
  const visibility = '<p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst>'
  return together(
    { presetID: 10, presetClass: 'entr', presetSubtype: 0, grpId: 0, nodeType: first ? 'clickEffect' : 'withEffect' },
    0,
    wrap(
      'p:set',
      wrap('p:cBhvr', el('p:cTn', { dur: 1, fill: 'hold' }, startsAfter(0)), target, visibility),
      '<p:to><p:strVal val="visible"/></p:to>',
    ),
    el('p:animEffect', { transition: 'in', filter: 'fade' }, wrap('p:cBhvr', el('p:cTn', { dur: 450 }), target)),
  )
}

function videoNode(spid: number): string {
  const waiting = el('p:cTn', { fill: 'hold', display: 0 }, startsAfter('indefinite'))
  return wrap('p:video', el('p:cMediaNode', { vol: 80000 }, waiting, wrap('p:tgtEl', el('p:spTgt', { spid }))))
}

/** Says once for each shape with a text body whether it comes whole or by paragraphs. */
function buildList(entries: readonly BuildEntry[]): Markup {
  const shapes = new Map(entries.filter(({ kind }) => kind !== 'other').map(entry => [entry.spid, entry]))
  const listed = [...shapes.values()].map(({ spid, paras, kind }) =>
    el('p:bldP', { spid, grpId: 0, build: paras && 'p', animBg: kind === 'shape' && 1 }),
  )
  return listed.length > 0 && wrap('p:bldLst', ...listed)
}

/** "indefinite" waits for a click. */
type Delay = 0 | 'indefinite'

function together(attributes: Attributes, delay: Delay, ...nodes: string[]): string {
  return wrap('p:par', el('p:cTn', { ...attributes, fill: 'hold' }, startsAfter(delay), wrap('p:childTnLst', ...nodes)))
}

const startsAfter = (delay: Delay) => wrap('p:stCondLst', el('p:cond', { delay }))

/** How a slide comes in. */
export const transitions = {
  fade: '<p:transition spd="med"><p:fade/></p:transition>',
  push: '<p:transition spd="med"><p:push dir="u"/></p:transition>',
  // Programs that don't know it fade.
  morph:
    `<mc:AlternateContent xmlns:mc="${schemas}/markup-compatibility/2006">` +
    '<mc:Choice xmlns:p159="http://schemas.microsoft.com/office/powerpoint/2015/09/main" Requires="p159">' +
    `<p:transition xmlns:p14="${namespaces.p14}" spd="slow" p14:dur="1000"><p159:morph option="byObject"/></p:transition>` +
    '</mc:Choice><mc:Fallback><p:transition spd="slow"><p:fade/></p:transition></mc:Fallback></mc:AlternateContent>',
}
