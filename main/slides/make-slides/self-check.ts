/*
 * Prepares what a model that sees gets after a deck is made: pictures of the slides, perhaps the
 * user's references before them, and a list of checks after them. The first slides go singly and
 * the next ones on contact sheets, up to fixed limits, and the heading says how many are missing.
 * Preparing a picture may fail without harm to the rest, but without any slide picture nothing is
 * sent at all, not even the checks.
 */
import type { ContentPart } from '../../../shared/models/provider-messages'
import { textPart } from '../../../shared/models/provider-messages'
import { picturePart } from '../../chat'
import { styleReferences } from '../deck/deck-media'
import { inGroups, skipped } from '../look-parts'
import type { SlidesContext } from '../tool-context'
import { pictureForModel } from '../window/pictures'
import { readPicture } from './embedded-media'
import type { MadeDeck } from './made-deck'

/**
 * `n` is the slide's number in the whole deck, counted from 1, also when only some slides are
 * shown.
 */
interface Shot {
  n: number
  jpeg: Uint8Array
}

/**
 * Of 60 slides, a full look sends 20 singly and 16 on four sheets, and 24 stay unseen. Any other
 * look starts with the sheets, and 44 stay unseen.
 */
const mostSingly = 20
const mostOnSheets = 16
const perSheet = 4

/** The new slides for a model that sees, with the call to check them. A picture that fails is left out. */
export async function lookAtDeck(made: MadeDeck, context: SlidesContext): Promise<ContentPart[] | undefined> {
  if (!context.look) return undefined
  const { id, edit } = made
  // Numbered before filtering; the other way round, a changed slide 7 would be called slide 1.
  const shots = made.shots.map((jpeg, i) => ({ n: i + 1, jpeg })).filter(({ n }) => !edit || edit.changed.includes(n))
  const singly = context.look === 'full' ? mostSingly : 0
  // Each promise catches its own failure, so one bad picture can't reject them all. Promise.all
  // keeps the order, whichever is ready first.
  const slides = await Promise.all([
    ...shots.slice(0, singly).map(shot => slideParts(shot, context).catch(skipped('slide picture'))),
    ...inGroups(shots.slice(singly, singly + mostOnSheets), perSheet).map(group =>
      sheetParts(group, context).catch(skipped('contact sheet')),
    ),
  ])
  // Happens after an edit that only removes slides, too, as no slide was drawn anew.
  if (slides.flat().length === 0) return undefined
  // A deck in a template takes its look from there, so the references are not shown.
  const references = made.deck.template ? [] : await referenceParts(context)
  // Below zero for a short deck: 3 slides in a full look give -33, and the heading then says
  // nothing of slides not shown.
  const unseen = shots.length - singly - mostOnSheets
  const which = `the slides of ${id}${edit ? ' that were drawn anew' : ''}`
  const parts = [
    ...references,
    textPart(`[Tavrin: ${which}, as PowerPoint shows them${unseen > 0 ? ` (${unseen} more not shown)` : ''}]`),
    ...slides.flat(),
    textPart(slideReviewPrompt(made, references.length > 0)),
  ]
  return parts.map(part => ({ ...part, _deck: true }))
}

async function slideParts({ n, jpeg }: Shot, { window }: SlidesContext): Promise<ContentPart[]> {
  return [textPart(`Slide ${n}:`), picturePart('image/jpeg', await pictureForModel(window, jpeg, 'image/jpeg', 1280))]
}

/**
 * Two columns, so four slides make a square; a group of one gets a single column and no empty
 * half.
 */
async function sheetParts(shots: Shot[], { window }: SlidesContext): Promise<ContentPart[]> {
  const labels = shots.map(({ n }) => String(n))
  const images = shots.map(({ jpeg }) => jpeg)
  const sheet = await window.queueSlidesJob('sheet', { images, labels, columns: Math.min(2, images.length) })
  return [textPart(`Slides ${labels.join(', ')}, each under its number:`), picturePart('image/jpeg', sheet)]
}

/** Shown again beside the slides: from memory a model finds every deck like its reference. */
async function referenceParts(context: SlidesContext): Promise<ContentPart[]> {
  // Holds only the references that could be read, so the ids in the heading match the pictures
  // that follow. They are read one after the other, which keeps their order.
  const pictures = new Map<string, ContentPart>()
  for (const item of styleReferences(context.index).slice(-2)) {
    await readPicture(item, context)
      .then(({ bytes, mime }) => pictureForModel(context.window, bytes, mime))
      .then(jpeg => pictures.set(item.id, picturePart('image/jpeg', jpeg)), skipped('reference picture'))
  }
  if (pictures.size === 0) return []
  const ids = [...pictures.keys()].join(', ')
  return [
    textPart(`[Tavrin: the look the user asked for (${ids}) — the slides below are to look like it]`),
    ...pictures.values(),
  ]
}

/**
 * Questions that don't apply are falsy and are filtered out before numbering, so the numbers have
 * no gaps. "Listed above" means the warnings and left-out slides in the tool's answer.
 */
function slideReviewPrompt({ id, deck, warnings, left }: MadeDeck, withReference: boolean): string {
  const checks = [
    'Is anything cut off, overlapping, running out of its box or off the page?',
    'Are words too small to read from the back of the room (under 12 pt)? Is the page crowded, is there a big empty gap, or a box that is mostly empty?',
    'Figures: are their own labels readable (a figure of several panels shrunk to fit is not: show the panel that matters, cut out with pdf_page, larger)? Are they unstretched, and next to what they illustrate?',
    'Do edges line up that should, are gaps even, is there one type scale across the slides?',
    withReference &&
      'Against the reference, side by side and not from memory: the title look, the colours, boxes and frames, the marks before points, where things sit, how full the page is.',
    deck.template &&
      "Would it pass for the company's own? One of its pages whose places are all filled stays, also with free space below a few points: don't swap it for cards or html. Where its people have a picture and yours has a hole, take another page, or put a picture there.",
    warnings.length + left.length > 0 && 'Each thing listed above as not fitting.',
  ]
  return [
    '[Tavrin: check every slide as a demanding designer would before the talk. Assume that each has something wrong until you have looked for it.',
    ...checks.filter(Boolean).map((check, i) => `${i + 1}. ${check}`),
    `Note what is wrong on each slide, fix all of it in one make_slides call (from: "${id}", edits), leave the slides that are fine as they are, look again, and go on until nothing is wrong (what can't be put right, tell the user). Never tell the user that the slides are clear or match the reference without having checked that they do.]`,
  ].join('\n')
}
