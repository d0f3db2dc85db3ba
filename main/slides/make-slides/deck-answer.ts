/*
 * Puts into words what the model is told after a deck was made. The answer goes from what was
 * made, through slides left out and versions made beside this one, to faults or the lack of them,
 * and ends with how to change the deck. Parts that don't apply come back empty and are filtered
 * out. The same id and the same form of edits run through all of them, so that the model can act
 * on each remark with another make_slides call.
 */
import { formatFileSize } from '../../../shared/basics/format'
import type { SlideElement } from '../../../shared/slides/elements'
import type { LeftOutSlide } from '../deck/slide-list'
import type { MadeDeck } from './made-deck'

/** Says no more than what is looked for. */
const nothingFound = ({ laid }: MadeDeck) =>
  `No fault found on any slide, as far as that is checked: words that are cut off, too small, too pale, on top of something or at its edge${laid.some(({ els }) => els.some(isLabelled)) ? ' (but for those inside drawings)' : ''}. How it looks as a whole was not judged.`

/**
 * Tells whether a drawing may hold words of its own: html counts as such, other kinds only when
 * their code has a text tag. A deck with one of these gets the reservation about words inside
 * drawings when no fault is found. Drawings with tpl set are passed over.
 */
const isLabelled = (one: SlideElement) =>
  one.t === 'draw' && !one.tpl && (one.kind === 'html' || one.code.includes('<text'))

/** What the model is told of its deck: what came of it, what is wrong, and how to mend that. */
export function deckAnswer(made: MadeDeck): string {
  const { id, warnings, notes } = made
  const unfit = `What is wrong — fix these with make_slides from: "${id}" and edits:`
  return [
    summaryOf(made),
    leftOutText(made),
    besideText(made),
    warnings.length > 0
      ? [unfit, ...warnings].join('\n- ')
      : nothingFound(made) + (made.deck.template ? " Compare them with the template's own." : ''),
    notes.length > 0 && `Note: ${notes.join('; ')}.`,
    `To change this deck, call make_slides with from: "${id}" and edits (only the slides that change).`,
  ]
    .filter(Boolean)
    .join('\n')
}

function summaryOf({ id, deck, file, edit, laid, templateName, playsVideos }: MadeDeck): string {
  const theme = [`theme ${deck.theme}`, deck.accent && `accent ${deck.accent}`, deck.style && 'its own look']
  // In a template the theme and accent go unmentioned; otherwise it may read: theme dark, accent
  // red, its own look.
  const look = templateName ? `in the template "${templateName}"` : theme.filter(Boolean).join(', ')
  // Another colour or footer changes them all, whichever were rewritten.
  const isAll = edit?.changed.length === deck.slides.length
  // With changed as [2, 5] the answer says "slides 2, 5 drawn anew", with [3] "slide 3", and with
  // as many entries as the deck has slides "all slides". For a new deck, or an edit that changed
  // none, first is undefined and the remark is dropped, so the wording in which goes unused.
  const [first, ...others] = edit?.changed ?? []
  const which = isAll ? 'all slides' : `${others.length > 0 ? 'slides' : 'slide'} ${edit?.changed.join(', ')}`
  const redrawn = first ? ` (${which} drawn anew)` : ''
  const elements = laid.flatMap(({ els }) => els)
  // Two levels: the inner list is joined with commas and the outer one with semicolons. When no
  // video, build or transition applies, the inner one is an empty string, which the filter below
  // removes together with its semicolon.
  const abilities = [
    'where every text box, table and shape can be edited (equations, drawings and the shapes of charts are pictures)',
    [
      playsVideos && 'its videos play in the slide show',
      elements.some(comesOnClick) && 'points marked build appear one click at a time',
      laid.some(({ transition }) => transition) && 'slides come in with their transition',
    ]
      .filter(Boolean)
      .join(', '),
  ]
  return [
    `Done: ${id} — ${deck.slides.length} slides (${look}), "${file.name}" (${formatFileSize(file.bytes)})${edit ? `, changed from ${edit.from}${redrawn}` : ''}.`,
    `The user sees it with pictures of its slides, and can save it or open it in PowerPoint / WPS / Keynote, ${abilities.filter(Boolean).join('; ')}.`,
  ].join(' ')
}

/**
 * A step can sit on the element as a whole or on single paragraphs of a text, and either is
 * enough.
 */
function comesOnClick(element: SlideElement): boolean {
  return !!element.step || (element.t === 'text' && element.paras.some(({ step }) => step))
}

/** Two versions side by side are a usual wish, and two changes to one version are, too. */
function besideText({ id, edit, beside }: MadeDeck): string {
  // Undefined when there are no other versions, which makes the whole remark empty. If d2 and d3
  // were both made from d1 before d4 was, the text names d2 and d3 but offers d3, the last, as the
  // one to repeat the edits on.
  const last = beside.at(-1)
  const [versions, are] = beside.length === 1 ? ['a version', 'is'] : ['versions', 'are']
  return last && edit
    ? `${beside.join(', ')} ${are} ${versions} of ${edit.from}, too, and what changed there isn't in ${id}. If the user wants it all in one deck, make these edits again with from: "${last}" (slide numbers as there).`
    : ''
}

function leftOutText({ id, left }: MadeDeck): string {
  // Without this check the heading would be sent with no slides under it.
  if (left.length === 0) return ''
  const [slides, them] = left.length === 1 ? ['a slide', 'it'] : ['slides', 'them']
  return [
    `Left out — ${slides} that had something wrong; ${id} was made without ${them}. Fix each and put it in with make_slides from: "${id}" and edits (only these; the rest stays):`,
    ...left.map(slide => `${slide.what}: ${slide.why.join('; ')} → ${wayBack(slide)}`),
  ].join('\n- ')
}

/**
 * A kept slide still has its place, so at, which counts from 0, becomes a slide number: 2 means
 * slide 3, to be changed with set. One that is gone has to be inserted again, and there at is used
 * as it is: after slide 2 it becomes slide 3 again.
 */
function wayBack({ at, kept }: LeftOutSlide): string {
  return kept
    ? `slide ${at + 1} is as it was; to change it: {slide: ${at + 1}, set: {the slide, fixed}}`
    : `put it back: {after: ${at}, insert: [the slide, fixed]}`
}
