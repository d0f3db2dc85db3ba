/*
 * Turns the designs of a template into lines of a prompt. `describeDesigns` first drops what can't
 * be told, then gathers facts about the whole file, and puts general rules before the list of
 * single designs. `describeEach` makes that list: designs with the same description share a line,
 * and unused ones come last. A description is built from the places of a design, where repeated
 * parts are told once with their number, and from notes on what stays or is drawn anew. Nothing is
 * kept between calls, and the designs passed in are not changed.
 */
import { ellipsize } from '../../../../../shared/basics/values'
import type { DrawnNumbers } from '../../../../../shared/slides/drawn-numbers'
import type { Size } from '../../../../../shared/slides/elements'
import { named } from '../../../../../shared/slides/layout-names'
import { manySlides, namesLogo } from '../../../../../shared/slides/old-pictures'
import { saysContact } from '../../../../../shared/slides/old-talk'
import type { TemplateParts } from '../../../../../shared/slides/template'
import {
  type DesignPlace,
  type DesignPlaceKind,
  keepsOwnPicture,
  type NamedDesign,
  standsOnLayout,
} from '../../../../../shared/slides/template-designs'
import { mostSlides } from '../presentation'
import { describeJudged } from './judged-sides'
import { describeOnlyFor } from './only-for'
import { pageTopics } from './page-topics'
import { describePicked } from './picked-part'

/**
 * Used and unused designs share this limit. With 28 used ones, two unused ones are still told.
 */
const mostDesigns = 30

/** Those that the model is told of. */
export function toldDesigns(designs: NamedDesign[]): NamedDesign[] {
  // A design without places has nothing to fill.
  return designs.filter(({ places, isUntold }) => places.length > 0 && !isUntold)
}

/** What the model is told of the designs that it can fill. */
export function describeDesigns(
  designs: NamedDesign[],
  {
    line,
    lineOver,
    slides = [],
    layouts = [],
  }: Partial<Pick<TemplateParts, 'line' | 'lineOver' | 'slides' | 'layouts'>> = {},
): string[] {
  // From here on, names come from `usable`, so that the model isn't sent to a design that the list
  // leaves out. `quote` is the exception, as it is asked for by a layout of its own.
  const usable = toldDesigns(designs)
  if (usable.length === 0) return []
  const topics = pageTopics(layouts)
  // True as soon as one design comes from a slide and is neither a cover or last page nor a form.
  // It decides whether the long note on finished decks is told or just the short one on quoted
  // words.
  const isOfSlides = usable.some(({ slide, end, isForm }) => slide && !end && !isForm)
  const voices = usable.find(({ isForVoices }) => isForVoices)
  // Forms are offered for any content with the same kind and number of parts. Those bound to one
  // use are left out: covers and last pages, rare looks, the page for voices, labels of a picture
  // and those for certain things.
  const forms = usable
    .filter(one => one.isForm && !one.end && !one.isRare && one !== voices)
    .filter(({ labelsOf, things, onlyFor }) => labelsOf === undefined && !things && !onlyFor)
    .map(({ name }) => JSON.stringify(name))
  // The design that slides without one stand on: the first with content or free room, otherwise
  // the second of the list, after what is often a cover. With a single design it may be undefined,
  // so it is tested before use below.
  const usual =
    usable.find(({ places }) => places.some(({ kind }) => kind === 'content' || kind === 'room')) ?? usable[1]
  const hasSmall = usable.some(({ places }) => places.some(({ kind, isSmall }) => isSmall && kind !== 'picture'))
  const staysIn = ({ places }: NamedDesign) => places.some(keepsOwnPicture)
  const hasPictures = usable.some(({ places }) => places.some(({ kind }) => kind === 'picture'))
  // Looked up among all designs, so one that is kept out of the list still gets its line on the
  // quote layout.
  const quote = designs.find(({ isForQuotes }) => isForQuotes)
  const ends = usable.flatMap(({ name, end }) => (end ? `for the ${ownPages[end]} ${JSON.stringify(name)}` : []))
  const rare = usable.flatMap(({ name, isRare }) => (isRare ? JSON.stringify(name) : []))
  const hasLastPage = usable.some(({ end }) => end === 'last')
  // Guessed from the slides only where no design is marked as the last page.
  const closing = hasLastPage ? undefined : designOfLastPage(usable, slides)
  // Added only next to a design that is marked, here a cover. Without one, `ends` stays empty and
  // the whole sentence is dropped, together with this guess.
  if (ends.length > 0 && closing) ends.push(`for the last page ${JSON.stringify(closing.name)}`)
  // Entries whose condition fails are false, undefined or empty, and the `flatMap` at the end
  // drops them. The rest keep this order, with the single designs last, after the rules on how to
  // use them.
  return [
    isOfSlides &&
      "  It is a finished deck, whose designs are drawn on its slides. In quotes stands what they say now: none of it stays, so fill every place that the new slide needs, also small ones such as the number of a part. A design with your picture, a chart or a table is made around it: take it only if you have one to put there (the old picture is gone: use the user's, or make or draw one), and another design if not. Colours stay, too: sides that say what went well and what didn't are only for good and bad.",
    '  Its own designs: {layout: "design", design: its name, title, places}, with one entry in places for each place after the title, in the order told below: ["2024", "Founded", "2026", "First shop"] for 2 × (large figure, text).',
    `  A text takes words ("\\n" begins a line, "\\n– " a point) or a list of points, each a text or {text, sub}; ${hasPictures ? 'a picture {image}, {svg} or {html}, cut to its measures; ' : ''}content, a chart and free room also {chart}, {table}, {image}, {html}, or another layout without its title: {layout: "timeline", steps}. "" leaves one empty${usable.some(staysIn) ? ', or with its own picture where that is said' : ''}. In brackets: about the most letters that look right there (never pad).${hasSmall ? ' Words marked small may be larger: {text, size: 16}.' : ''}`,
    `  Use them wherever one fits what a slide says, also for the cover, parts and end. Slides of other layouts may have design and places, too: their content goes where places has "", html and canvas over it all. Without design they stand on the usual one${!line && !lineOver && usual && hasSubtitle(usual) ? ': give them subtitle, too, for the line next to its title' : ''}${usual && shrinksTitles(usual, usable) ? ', where titles take about 40 letters' : ''}.`,
    line &&
      `  All its slides ${line.isInEnglish ? 'have their title again in English, in a small line under it: give every slide with content a subtitle for that (a few English words, none where the title is in English)' : "say their one point in a bar under the title: give every slide with content a subtitle for that (one short sentence, which the title doesn't say)"}, also one in a design. On a finished slide it goes into its place there, and into no subtitle.`,
    !line &&
      lineOver &&
      '  All its slides name their subject in a few words over the title: give every slide with content a subtitle for that (or its place, on a finished slide).',
    usable.some(
      ({ name, end, places }) => !end && !named.section.test(name) && places.some(({ housePicture }) => housePicture),
    ) && '  Take designs that have a picture of their own ("" keeps it) where they fit, each once.',
    hasTitleCase(usable) && '  Its Titles Begin Their Main Words with Capitals: write the new ones so.',
    ends.length > 0 &&
      `  Take ${ends.join(' and ')}${hasLastPage || closing ? '' : ' (also for a last page, if no design is made for one)'}, and no other design there: so its people set them.`,
    forms.length > 0 &&
      `  Its people have drawn ${forms.join(', ')}. Where one has parts of the same kind as yours (figures, dates, steps, people…) and as many, take it before any other design, layout or html; one with more ("" for its last ones) only where nothing else fits.`,
    rare.length > 0 &&
      `  Few of its slides have the look of ${rare.join(', ')}: among the others, a page in it stands out.`,
    !isOfSlides &&
      ends.length + forms.length > 0 &&
      '  What these designs say now stands in quotes, and none of it stays.',
    (isOfSlides || ends.length > 0) && '  Where the old cover names the company, the new one does, too.',
    usable.some(asksForIcons) &&
      '  Where a design has icons, give its slide new ones, one for each part, by what they show: icons: ["truck", "users", "chart-line-up"] (as Phosphor names them; they are drawn in the style and colour of the old ones).',
    voices &&
      `  What somebody said goes on ${JSON.stringify(voices.name)}, with a picture that you draw or have: its people give such words this page.`,
    quote &&
      `  What somebody said goes on the slide that its people have for that: {layout: "quote", quote, author${quote.places[0]?.kind === 'title' ? ', title}' : '}, without a title'}.`,
    topics.size > 0 &&
      '  Some pages name a topic at their edge, which stays: take the design whose word suits the slide, also with another layout on it.',
    ...describeEach(usable, designs, slides, topics),
  ].flatMap(line => line || [])
}

/** Those alike in one line, and last those that no slide of a finished deck has. `all`: also those that nobody is told of. */
function describeEach(
  usable: NamedDesign[],
  all: NamedDesign[],
  slides: TemplateParts['slides'],
  topics: Map<string, string>,
): string[] {
  // A design taken from a slide is in use by its nature. For one of a layout, fewer than five
  // slides prove nothing, so none is idle then.
  const isIdle = ({ slide, part }: NamedDesign) =>
    !slide && slides.length >= 5 && slides.every(({ layout }) => layout !== part)
  // Used designs take their places under the limit first, and idle ones get what is left.
  const used = usable.filter(design => !isIdle(design)).slice(0, mostDesigns)
  const idle = usable.filter(isIdle).slice(0, mostDesigns - used.length)
  const linesOf = (some: NamedDesign[]) => {
    // The description is the key, so designs that differ only in name fall together. A Map keeps
    // the order in which its keys were first set, so each line stands where its first design
    // stood.
    const lines = new Map<string, string[]>()
    for (const design of some) {
      const topic = topics.get(design.part)
      const said = topic ? [`topic ${JSON.stringify(topic)}`] : []
      // `describeDesign` gets all designs, since a title may take its direction from one that
      // isn't told. `describeShared` gets the usable ones, since it names what it finds.
      const holds = [describeDesign(design, all), ...describeShared(design, usable, slides), ...said].join(' · ')
      lines.set(holds, [...(lines.get(holds) ?? []), JSON.stringify(design.name)])
    }
    return [...lines].map(([holds, names]) => `  - ${names.join(', ')}: ${holds}`)
  }
  // In a shorter deck, a layout may be unused by chance: idle designs still come last there, but
  // without the warning. Nor is there one if no used design is left to prefer.
  const areAvoided = used.length > 0 && idle.length > 0 && slides.length > manySlides
  const warning = '  Its people do without these, which may look bare beside their pages:'
  return [...linesOf(used), ...(areAvoided ? [warning] : []), ...linesOf(idle)]
}

function describeDesign(design: NamedDesign, designs: NamedDesign[]): string {
  // Discs with marks are told as one group, so they are taken out before places are counted and
  // compared with the parts.
  const [marked, others] = [design.places.filter(({ marks }) => marks), design.places.filter(({ marks }) => !marks)]
  const places = [
    describePlaces(withTitleOf({ ...design, places: others }, designs)),
    ...describeMarks(marked),
    ...describeDrawn(design),
    ...(design.shows ?? []).map(({ said }) => `its picture ${JSON.stringify(ellipsize(said, 40))} stays`),
    ...describePicked(design),
    ...describeJudged(design),
    ...describeBelow(design),
    ...describeOnlyFor(design),
    ...(standsOnLayout(design) ? ['fill all its parts: an empty one leaves a hole'] : []),
  ].join(' · ')
  // A form isn't told that it lacks a title, and neither is a design of a layout. For other slides
  // it matters, as the entries in `places` begin after the title.
  const isUntitled = design.slide && !design.isForm && design.places.every(({ kind }) => kind !== 'title')
  return isUntitled ? `${design.hasRoomForTitle ? 'title (40)' : 'no title'} · ${places}` : places
}

function describeBelow({ below }: NamedDesign): string[] {
  const what = below?.arePictures ? 'pictures' : 'something'
  return below
    ? [`below a few points its people have ${what}, at ${below.at}: draw there, too (html beside design and places)`]
    : []
}

function describeMarks(discs: DesignPlace[]): string[] {
  // The marks of the first disc stand for all. Without discs, or with an empty list of marks,
  // nothing is said.
  const known = discs[0]?.marks?.map(mark => JSON.stringify(mark)).join(', ')
  return known ? [`for each of its ${discs.length} discs, from the first line on, one of ${known}`] : []
}

/** Where the file closes with a few words on a layout that its other pages don't have, or only sections, a new deck does as well. */
export function designOfLastPage(designs: NamedDesign[], slides: TemplateParts['slides']): NamedDesign | undefined {
  // The first slide is left out, so a layout that only the cover shares with the last page doesn't
  // count as shared.
  const [, ...others] = slides
  // `pop` also takes the last slide out of `others`, so the checks below compare it with the
  // slides between. From `mostSlides` on, no last page is guessed, nor for a deck of a single
  // slide.
  const last = slides.length < mostSlides ? others.pop() : undefined
  // Several alike in a row show how it may look.
  if (!last || others.at(-1)?.layout === last.layout) return undefined
  // For cover, chapter, seven photos and chapter, the layout of the last slide is shared, so its
  // design is taken only if its name is that of a section.
  const isShared = others.some(({ layout }) => layout === last.layout)
  // Up to four places, all of them titles or texts of fewer than 200 letters. A picture, content
  // or a figure rules a design out.
  const isForFewWords = ({ places }: NamedDesign) =>
    places.length <= 4 && places.every(({ kind, letters }) => /title|text/.test(kind) && letters < 200)
  return designs.find(
    design =>
      !design.slide &&
      design.part === last.layout &&
      isForFewWords(design) &&
      (!isShared || named.section.test(design.name)),
  )
}

/** The picture of a layout may be known only from the cover or the last page, which new decks have in any case. */
function describeShared(
  { places, end }: NamedDesign,
  designs: NamedDesign[],
  slides: TemplateParts['slides'],
): string[] {
  // A cover or last page yields no pictures here, or it would be said to share them with itself.
  const own = places.flatMap(({ housePicture }) => (end ? [] : (housePicture ?? [])))
  // Looks for a cover or last page whose slide links one of these pictures. The link has to equal
  // `housePicture` exactly, as `barn.jpg` does in both.
  const showing = designs.find(design => {
    const shown = design.end && slides.find(({ part }) => part === design.slide)
    return !!shown && own.some(picture => Object.values(shown.rels).includes(picture))
  })
  return showing ? [`${JSON.stringify(showing.name)} shows the same picture`] : []
}

function describeDrawn(design: NamedDesign): string[] {
  const { drawn, parts = [] } = design
  return [
    ...(asksForIcons(design) ? [`${parts.length} icons`] : []),
    ...(drawn ? [describeNumbers(drawn, design)] : []),
  ]
}

/**
 * Cases are tried in order and the first that applies is told. A pie is also among `rings`, so it
 * has to come before them, and rings with a text beside them before those without.
 */
function describeNumbers({ counted, rings, areas, bars }: DrawnNumbers, { places }: NamedDesign): string {
  if (counted) {
    // If every colour has a place for its number, the numbers share out all the shapes: with 20
    // shapes, they must add up to 20. If one colour has none, the sum is left open.
    const isWhole = counted.colors.every(({ place }) => place !== undefined)
    const [all, sum] = [counted.orders.length, isWhole ? ', which must be as many in all' : '']
    return `of its ${all} shapes, as many will have each colour as your numbers say${sum}`
  }
  if (rings?.isPie) return 'its pie will show your numbers'
  // The place that a ring stands beside holds the number that the figures are measured by. Its old
  // words, cut to 20, tell the model which place is meant.
  const measured = places.find(({ order }) => rings?.arcs.some(({ beside }) => beside === order))
  if (measured)
    return `its rings will show each figure as a share of the first number in the text that has ${JSON.stringify(ellipsize(measured.prompt ?? '', 20))} now: say there what it is measured by ("of 140"), or give percentages`
  if (rings) return 'its rings will show your numbers: give percentages'
  if (areas) return 'its shapes will be as large as your numbers say: give all in one unit'
  // With no kind of drawing that can follow new numbers, the shapes keep their sizes, so the new
  // numbers have to rank as the old ones did.
  return bars
    ? 'its bars will be as long as your numbers say: give all in one unit'
    : 'its shapes stay as large as these numbers were: only for others in the same order'
}

/** Its old ones told of old words. */
const asksForIcons = ({ oldIcons, parts = [] }: NamedDesign) => !!oldIcons && parts.length > 0

/** As many write English titles. */
function hasTitleCase(designs: NamedDesign[]): boolean {
  // Only titles on slides count, as those of layouts are often mere prompts. Words under four
  // letters are skipped, as "of" and "the" stay small in such titles. One word left shows nothing,
  // and a title all in capitals is no evidence either.
  const titles = designs.flatMap(({ slide, places }) => {
    const words = places.find(({ kind }) => kind === 'title')?.prompt?.match(/\p{L}{4,}/gu) ?? []
    return slide && words.length > 1 && words.some(word => /\p{Ll}/u.test(word)) ? [words] : []
  })
  const capitalised = titles.filter(words => words.every(word => /^\p{Lu}/u.test(word)))
  // Joins the words of all places, not just of titles. One small "und" or "der" as a whole word is
  // enough to say no. The test below asks for letters of any script around it, since `\b` would
  // find "der" in "Bäder".
  const said = designs.flatMap(({ places }) => places.map(({ prompt }) => prompt)).join(' ')
  // German has capitals for its nouns.
  if (/(?<!\p{L})(und|für|mit|der)(?!\p{L})/u.test(said)) return false
  // At least four titles, and three quarters of them: three of four are enough, but of five it
  // takes four.
  return titles.length > 3 && capitalised.length >= 0.75 * titles.length
}

const ownPages = { cover: 'cover', last: 'last page' }

/** One line between the title and the content. */
function hasSubtitle({ places: [, line, content] }: NamedDesign): boolean {
  // Relies on the order of places: title, then a text of 60 to 150 letters, then content. A
  // shorter text may be a label, and a longer one is more than a line.
  return line?.kind === 'text' && line.letters >= 60 && line.letters <= 150 && content?.kind === 'content'
}

/** On slides of other layouts, long titles are set smaller than large ones of the design's own, unless they stand upright. */
function shrinksTitles({ places }: NamedDesign, designs: NamedDesign[]): boolean {
  // Without a title this is 0, which is below the range, so nothing is said of its length.
  const letters = places.find(({ kind }) => kind === 'title')?.letters ?? 0
  // One Japanese, Chinese or Korean character anywhere in the designs, also in a name, turns the
  // note off: 40 letters are no measure for such titles.
  const isEastAsian = /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/.test(JSON.stringify(designs))
  return letters >= 18 && letters < 36 && !isEastAsian
}

/**
 * The words for each kind in the prompt. The type asks for an entry for every kind, so a new one
 * can't be forgotten here.
 */
const kinds: Record<DesignPlaceKind, string> = {
  title: 'title',
  text: 'text',
  figure: 'large figure',
  content: 'content',
  picture: 'picture',
  chart: 'chart',
  table: 'table',
  room: 'free room',
}

/** A finished slide has its title as its layout has it. */
function withTitleOf(design: NamedDesign, designs: NamedDesign[]): NamedDesign {
  const titleIn = ({ places }: NamedDesign) => places.find(({ kind }) => kind === 'title')
  // The design of the same layout, found by `part`. Only a design of a slide looks for one, and
  // only the direction of the title is taken over, into a copy.
  const inherited = designs.find(one => !one.slide && design.slide && one.part === design.part)
  const upright = inherited && titleIn(inherited)?.upright
  return upright
    ? { ...design, places: design.places.map(place => (place.kind === 'title' ? { ...place, upright } : place)) }
    : design
}

function describePlaces({ places: all, parts = [], signs = [], things = [], labelsOf }: NamedDesign): string {
  const [first = []] = parts
  const isSign = ({ order }: DesignPlace) => signs.includes(order)
  const portraits = all.filter(({ person }) => person)
  // Portraits and signs stay as they are unless replaced, so they are told in sentences of their
  // own after the places, and not counted among them.
  const [places, pictures] = [all.filter(place => !isSign(place) && !place.person), all.filter(isSign)]
  // Places that have their own picture don't make a page crowded. The number decides whether a
  // text is told as one line and whether measures are added.
  const among = places.filter(({ housePicture }) => !housePicture).length
  const isInPart = ({ order }: DesignPlace) => parts.flat().includes(order)
  // Keeps the order of the places, which is the order that the model fills them in, and not that
  // of `parts`.
  const inParts = places.filter(isInPart)
  // The model fills them in this order.
  const areIn = (orders: number[]) => inParts.every(({ order }, i) => order === orders[i])
  // With parts [1, 3] and [2, 4] and places 1, 2, 3, 4, the page runs row by row: first what leads
  // each part, then what follows. That is told as "2 × (A), then 2 × (B)". If neither order fits,
  // the places are mixed and told singly.
  const isRowByRow = !areIn(parts.flat())
  const isMixed = isRowByRow && !areIn(first.flatMap((_, at) => parts.flatMap(part => part[at] ?? [])))
  // True if another place stands between those of the parts: at 1 and 3 the distance is 2, as many
  // as there are. Without any parts it is 0 against 0 and true as well, so such a design is told
  // place by place, and `inParts[0]` below exists.
  const isCut = places.findLastIndex(isInPart) - places.findIndex(isInPart) >= inParts.length
  // Figures that begin a part. If a later one holds more than 1.5 times the letters of the first,
  // as 7 against 4, one description for all parts would be wrong, and they are told singly.
  const figures = parts.flatMap(
    ([order]) => places.find(place => place.order === order && place.kind === 'figure') ?? [],
  )
  // One has room for a longer number.
  const isUneven = figures.some(({ letters }) => letters > 1.5 * (figures[0]?.letters ?? 0))
  const people = portraits.length > 0 ? describePortraits(portraits) : []
  if (isMixed || isCut || isUneven || labelsOf !== undefined)
    return countedTogether(places.map(place => describePlace(place, among)))
      .concat(labelsOf === undefined ? [] : describeLabels(labelsOf))
      .concat(people)
      .join(' · ')
  // The first part speaks for the others. No `among` is passed, so a text in a part isn't said to
  // be one line.
  const part = places.filter(({ order }) => first.includes(order)).map(place => describePlace(place))
  const said = places
    .flatMap(place => {
      // The first place in the parts is replaced by the phrase for all of them, and the others add
      // nothing.
      if (place === inParts[0])
        return `${parts.length} × (${part.join(isRowByRow ? `), then ${parts.length} × (` : ', ')})`
      return inParts.includes(place) ? [] : describePlace(place, among)
    })
    .concat(pictures.length > 0 ? describeSigns(pictures) : [])
    .concat(
      things.length > 0
        ? `only for a slide about what its pictures show, each over its part ("" takes one away): ${things.map(name => JSON.stringify(name)).join(', ')}`
        : [],
    )
    .concat(people)
  return countedTogether(said).join(' · ')
}

/** "A", "B", "A", "B" as "2 × (A, B)". */
function countedTogether(said: string[]): string[] {
  // Finds the first start where something repeats, trying the shortest length first, so four equal
  // entries become "4 × A" and not "2 × (A, A)". What follows is counted anew.
  for (const [start] of said.entries())
    for (let length = 1; start + 2 * length <= said.length; length++) {
      const first = said.slice(start, start + length)
      // The first entry that breaks the pattern, or -1 if it holds to the end. For title, A, B, A,
      // B, A, B, C from 1 with length 2 it is 7, so (7 - 1) / 2 gives three times. A half-finished
      // repeat is rounded away and stays in the rest.
      const next = said.findIndex((one, i) => i >= start && one !== first[(i - start) % length])
      const times = Math.floor(((next < 0 ? said.length : next) - start) / length)
      if (times < 2) continue
      const together = `${times} × ${length > 1 ? `(${first.join(', ')})` : first[0]}`
      return [...said.slice(0, start), together, ...countedTogether(said.slice(start + times * length))]
    }
  return said
}

/**
 * An empty name still means labels, as callers test for undefined. The picture is then just not
 * named.
 */
const describeLabels = (told: string) =>
  `only for details of its picture${told && ` ${JSON.stringify(told)}`}, which stays: a line leads from each text to the detail that it names now`

function describePortraits(portraits: DesignPlace[]): string {
  const names = portraits.map(({ person }) => JSON.stringify(person?.name)).join(', ')
  // The measures and shape of the first portrait are given for all of them.
  const { extent, isRound } = portraits[0] ?? {}
  return `the portraits of ${names} stay where the new slide names the same people in the same order; for anybody else, put one there as the last places ({image}, or initials in an {svg}, ${measuresOf(extent)}${isRound ? ', round' : ''})`
}

function describeSigns(pictures: DesignPlace[]): string {
  const names = pictures.map(({ prompt }) => JSON.stringify(prompt)).join(', ')
  return `its pictures ${names} stay, so take it where these suit what you say; or put your own there as the last places ({image} or {svg}, ${measuresOf(pictures[0]?.extent)})`
}

/**
 * Missing measures are told as 0 × 0 px, so callers that may lack an extent don't fail.
 */
const measuresOf = ({ w, h }: Size = { w: 0, h: 0 }) => `${w} × ${h} px`

/** As many letters may always stand there. */
const longestHeading = 30

/** `among`: so many on its page. Only where there are few, somebody writes a line as two. */
function describePlace(place: DesignPlace, among = Infinity): string {
  // Special cases return early, and their order matters: round charts, icons, own pictures and
  // logos may all have an extent, so they must be handled before the general line for places with
  // one.
  const {
    kind,
    prompt = '',
    letters,
    extent,
    area,
    isCount,
    isSmall,
    isPlain,
    points,
    isLine,
    isNeeded,
    upright,
    housePicture,
    firstLine,
    endsApart,
  } = place
  const round = place.isRound ? ', round' : ''
  // Here the number is what fits the first line alone, as the rest of the place is for small
  // words.
  if (kind === 'figure' && firstLine) return `large figure (${firstLine}) and small words under it`
  if (isCount) return `number ${JSON.stringify(prompt)}`
  // The company's own words fit.
  const most = /^(figure|text)$/.test(kind) ? Math.max(letters, prompt.length) : letters
  const small = isSmall ? `, small${points ? `: ${points} pt` : ''}` : ''
  if (place.roundChart)
    return `chart, a ${place.roundChart} (${measuresOf(extent)}; draw yours as {svg}: {chart} has none)`
  if (place.beside) return `free room (${place.beside}; bare without a picture, a chart, a table or a drawing)`
  if (place.isIcon) return `icon, a picture (${measuresOf(extent)})`
  if (extent && housePicture)
    return `picture (${measuresOf(extent)}${round}; "" keeps its own${prompt ? `, ${JSON.stringify(ellipsize(prompt, 40))}` : ''})`
  // A logo is told to be shown whole, since other pictures are cut to their measures.
  if (extent && kind === 'picture' && namesLogo(prompt))
    return `picture ${JSON.stringify(ellipsize(prompt, 40))} (${measuresOf(extent)}${round}; shown whole)`
  if (extent) return `${isNeeded ? 'your ' : ''}${kinds[kind]} (${measuresOf(extent)}${round}${small})`
  // An upright title is measured in columns and letters, which replaces all other notes. Otherwise
  // the limit for a text or figure is never below the length of its old words: 30 with 47 letters
  // in place gives 47. Measures are added from three places on.
  const said = upright
    ? `runs downwards: ${upright.columns === 1 ? 'a column' : `${upright.columns} columns`} of ${upright.letters}`
    : `${most}${isLine && kind === 'text' && among <= 3 ? ', one line' : ''}${firstLine ? `, first line of up to ${Math.min(firstLine, longestHeading)} larger` : ''}${endsApart ? ', points, and perhaps a last line apart from them: whom to ask' : ''}${small}${area && among > 2 ? `, ${measuresOf(area)}` : ''}`
  // False for charts, tables, pictures and free room, which have no limit of letters, and dropped
  // by the `filter` below.
  const room = ['title', 'text', 'figure', 'content'].includes(kind) && `(${said})`
  // What the old slide says of whom to ask is needed again, to the letter.
  const told = ellipsize(prompt, saysContact.test(prompt) ? 200 : 40)
  // A plain place is called a text whatever its kind, but keeps the limit that its kind gave it.
  return [kinds[isPlain ? 'text' : kind], prompt && JSON.stringify(told), room].filter(Boolean).join(' ')
}
