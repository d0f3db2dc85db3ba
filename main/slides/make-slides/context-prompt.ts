/*
 * Writes the part of the prompt that tells the model which pictures, videos, templates and decks
 * the conversation has, and how to use them. Each section is built on its own and comes back empty
 * when it has nothing to say; the rest are joined with blank lines. Templates and decks are read
 * from stored files, so these two are awaited together. The deckAdvice option runs through most of
 * it: without it, the advice and the look at template pages are left out.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { messageOf, oneLine } from '../../../shared/basics/values'
import type { MediaItem } from '../../../shared/media/media-item'
import { readDeckSpec } from '../deck/deck-file'
import { deckableMedia, styleReferences } from '../deck/deck-media'
import { describeTemplate, loadPptxTemplate } from '../pptx'
import type { SentFile } from '../sent-files'
import type { SlidesContext } from '../tool-context'
import { describePages, factsOf } from './template-pages'

type Sources = Pick<SlidesContext, 'index' | 'decks' | 'templates' | 'attachments' | 'window'>

interface PromptOptions {
  /** False when the turn only draws figures. */
  deckAdvice: boolean
  /** The skill that tells how to copy the look of a reference. */
  lookSkill?: string
}

/** Tells the model which pictures, videos, templates and decks it can use. */
export async function slidesContextPrompt(sources: Sources, { deckAdvice, lookSkill }: PromptOptions): Promise<string> {
  // The references are marked within the media list and named again in the advice, so both
  // sections get the same two lists.
  const [media, references] = [deckableMedia(sources.index), styleReferences(sources.index)]
  const sections = [
    mediaSection(media, references, deckAdvice),
    deckAdvice && adviceSection(media, references, lookSkill),
    ...(await Promise.all([templateSection(sources, deckAdvice), deckSection(sources)])),
  ]
  // Drops the empty strings and the false that stands for no advice, or they would leave stray
  // blank lines.
  return sections.filter(Boolean).join('\n\n')
}

const origins = {
  user: 'sent by the user',
  gen: 'made by a picture / video model',
  edit: 'made with edit_video',
  anim: 'made with render_animation',
  draw: 'drawn with draw_figure',
  pdf: 'cut out of a PDF the user sent (pdf_figures / pdf_page)',
}

/**
 * Begins with a space and a dash because it is put straight after the finished line of an item.
 */
const referenceRemark =
  ' — sent with words about a look to follow: a style reference (match its look with theme, style and html slides), not a figure for the slides unless the user says so'

function mediaSection(items: MediaItem[], references: MediaItem[], withDecks: boolean): string {
  // With decks in play, an empty list is still worth a sentence, as it names the other ways to
  // fill a slide. A turn that only draws figures gets nothing.
  if (items.length === 0) {
    if (!withDecks) return ''
    return 'There are no pictures or videos in this conversation yet: the user can send some, you can make them with the tools you have for it, or draw on the slide itself (svg, mermaid, html), or use a chart, table, equation or pipeline instead.'
  }
  // Facts that are missing drop out, so a line may read: i3 · picture · "Setup" · 800×600 · sent
  // by the user. The size needs both w and h, and a duration of 7.6 is given as 8 s. An origin
  // that isn't in the table is shown as it is written, and the of field only for cuts from a PDF.
  const lines = items.map(item => {
    const { id, kind, name, w, h, duration, from, of } = item
    const facts = [
      id,
      kind === 'video' ? 'video' : 'picture',
      name && `"${name}"`,
      w && h && `${w}×${h}`,
      duration && `${Math.round(duration)} s`,
      lookUp(origins, from) ?? from,
      from === 'pdf' && of,
    ]
    // Names can hold anything, so the line is flattened to keep one item to one line. The remark
    // depends on includes, which compares objects by identity: both lists must hold the very same
    // item, not a copy.
    return `- ${oneLine(facts.filter(Boolean).join(' · '))}${references.includes(item) ? referenceRemark : ''}`
  })
  const use = withDecks ? ', for make_slides' : ''
  return [`Pictures and videos in this conversation${use} (by id; newest last):`, ...lines].join('\n')
}

const howMany =
  'How many slides: when the user said how many ("5页", "10 slides"), exactly that many in all, the cover and the end counted — pick and merge the parts that matter most, with no section dividers or agenda that would go past it; otherwise as many as the content needs.'

const lookToFollow =
  'A picture or slide the user sent as the look to follow ("照这个风格", "类似参考图") is a style reference, not content. Study how its titles look (white words on a block or band of colour, a rule under them, a coloured bar), its colours, typefaces, boxes and dividers, and how full a page is, and set theme and style to match it (style.title: tab for white titles on a block of colour just their size, band for a band across the whole top; accent from that colour; titleColor, headFont, background…). Where its pages are designed beyond what a layout gives (coloured panels with headings, a dashed frame round the key formula, a divider between two halves, square marks before points, figures side by side, curved arrows), write those slides as html, measuring where things sit on the reference, which is 960 × 540 too, and keep title, so that every slide shares the title look. Don\'t put the reference itself on a slide unless the user asks.'

function adviceSection(media: MediaItem[], references: MediaItem[], lookSkill: string | undefined): string {
  const lines = ['For a deck:', howMany]
  // Advice on following a look makes sense only where there is a picture to follow; videos alone
  // don't bring it in.
  if (media.some(({ kind }) => kind === 'image')) lines.push(lookToFollow)
  // Needs both a reference and a skill to name. One reference gives "i2 is a style reference", two
  // give "i2, i5 are style references".
  if (references.length > 0 && lookSkill) {
    const ids = references.map(({ id }) => id).join(', ')
    const are = references.length === 1 ? 'is a style reference' : 'are style references'
    lines.push(
      `${ids} ${are}: before make_slides, call use_skill with "${lookSkill}" and follow it. Use the skill for the kind of talk too, if one fits: it is for the content, the reference for the look.`,
    )
  }
  return lines.join('\n- ')
}

export async function templateSection(
  { templates, attachments, window }: Sources,
  withDecks: boolean,
): Promise<string> {
  if (templates.length === 0) return ''
  const lineOf = async (template: SentFile) => {
    // Caught for each template by itself: a file that can't be read becomes a line saying so,
    // whereas an error let through would fail the Promise.all and with it the whole prompt.
    try {
      const loaded = await loadPptxTemplate(template, { attachments })
      // The facts about pages are gathered only when decks can be made. Otherwise seen is null and
      // the template gets its description without a list of pages.
      const seen = withDecks ? await factsOf(template, { attachments, window }) : null
      return [describeTemplate(template.id, loaded, seen), ...describePages(seen?.pages ?? [])].join('\n')
    } catch (error) {
      return `- ${template.id} "${oneLine(template.name)}" — can't be read (${messageOf(error)})`
    }
  }
  return [
    'PowerPoint files of the user — to make a deck in one (on its own pages, in its colours and typefaces), give make_slides template: its id:',
    ...(await Promise.all(templates.map(lineOf))),
  ].join('\n')
}

/** Characters. */
const longestRepeated = 40_000

/** The calls that made a deck may have been folded away, so the newest is repeated as it stands. */
async function deckSection({ decks, attachments }: Sources): Promise<string> {
  // Relies on decks being in order with the newest last, which the heading of the list also
  // promises.
  const latest = decks.at(-1)
  if (!latest) return ''
  const entries = decks.map(
    ({ id, title, slides, theme }) => `${id} "${title}" (${slides} slides${theme ? `, ${theme}` : ''})`,
  )
  const list = `Slide decks made in this conversation (newest last): ${entries.join('; ')}.`
  // A spec that can't be had costs only the repeated text; the list of decks is still given.
  const deck = await readDeckSpec(attachments, latest.spec)
  if (!deck) return list
  const { id } = latest
  const json = JSON.stringify(deck)
  // A deck of exactly 40,000 characters is still repeated. A longer one is left out whole rather
  // than cut, since half of its JSON could not be edited by slide number, and the model is told to
  // rewrite changed slides in full instead.
  return json.length <= longestRepeated
    ? `${list}\n\nThe latest deck, ${id}, as written (to change it, call make_slides with from: "${id}" and edits, slide numbers as here):\n${json}`
    : `${list}\n\nThe latest deck, ${id}, is too long to repeat here: change it with from: "${id}" and edits, rewriting each slide that changes in full.`
}
