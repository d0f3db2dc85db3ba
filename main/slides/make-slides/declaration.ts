/*
 * Tells the model what the make_slides tool does and which arguments it takes; nothing here runs a
 * deck. The prose and the nested schemas for style, slides and edits are built first as constants,
 * then put together in one functionTool call. Layouts, transitions, themes and title looks come
 * from the shared deck lists, so the names offered are the lists' own. What each theme, transition
 * and title look means is written out here by hand, so a new name in a list also needs its words
 * in this prose.
 */
import { slideLayouts, slideTransitions, themeNames, titleLooks } from '../../../shared/slides/deck'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { layoutDescriptions } from './layout-descriptions'

const { text, integer, flag, choice } = toolArgument

/**
 * The model reads this as one paragraph, since the pieces are joined by a space: a new entry in
 * the array starts no new line. The ids it mentions (i1, v1, d1) have to look like those the model
 * meets in the media list and in results, because it copies them into later calls.
 */
const description = [
  'Make a slide deck: a PowerPoint file (.pptx, 16:9 or as its template has it) in which every text box, table and shape can be edited (it opens in PowerPoint, WPS or Keynote), shown to the user with pictures of its slides.',
  "You write the content as slides of the layouts, and the program designs it (a theme, one type scale, spacing, alignment) and fits it to the page; or, to match a reference slide closely or for a page of your own design, you write the slide as HTML + CSS (layout html), which the program turns into PowerPoint's own editable text boxes, shapes, lines and pictures. Write in the user's language unless asked otherwise.",
  'Good slides: one message per slide, with a title that says it as a short sentence ("Sparse attention cuts memory 8×", not "Results"); 3–6 short points, never paragraphs; numbers with units; **double asterisks** around the few words to stress; figures, tables, charts, diagrams and equations where they say it better; what to say goes in notes.',
  'Pictures and videos are used by id from the media list (i1, v1…); to make a deck look its best, first make what it needs: illustrations, backgrounds or cover art, motion, precise diagrams with draw_figure (or svg, mermaid or html right on a slide). Equations are LaTeX (KaTeX).',
  "You get back the deck's id (d1…), what didn't fit and, when you can see, pictures of the slides: fix what is crowded or cut off. A slide written wrong (a picture that isn't there, a field missing) is left out, and you are told how to put it back. To change a deck, now or later, call make_slides with from (the deck's id) and edits for only the slides that change: that makes a new version (d2…).",
].join(' ')

/**
 * An object whose fields the schema leaves open. Slides need this, as their fields differ by
 * layout and are told in prose; fixedWords needs it because its keys are the old words themselves.
 */
const anyFields = { type: 'object', additionalProperties: true }

/**
 * Laid over the chosen theme field by field: what is left out stays as the theme has it, so a call
 * with only accent changes one colour. The typeface names are given as PowerPoint lists them,
 * because that is where they are looked up when the file is opened.
 */
const style = {
  type: 'object',
  description:
    "A look of the deck's own over the theme, to match a slide the user showed or a school's or lab's style: read its colours, typefaces and title look and set them here. Leave out what should stay as the theme has it.",
  properties: {
    background: text('The page, as "#RRGGBB".'),
    text: text('The words.'),
    accent: text('The main colour (title bars, marks, what is stressed).'),
    accent2: text('A second colour (highlights, the second series of charts).'),
    muted: text('Quieter words (captions, footer).'),
    surface: text('Boxes and cards.'),
    line: text('Rules and borders.'),
    headFont: text(
      "The titles' typeface, as PowerPoint names it: 微软雅黑, 黑体, 宋体, 楷体, 思源黑体, Times New Roman, Arial…",
    ),
    bodyFont: text("The other words' typeface."),
    title: choice(
      titleLooks,
      'How titles look. band: white on a band of the main colour across the top; tab: white on a block of the main colour just the title\'s size at the top left, on a light rule across the page (the "标题色块" look of many schools\' slides); mark: a small accent mark above (the default); underline: a rule under the title across the page; bar: a bar of the main colour before it; plain: just the words, in the main colour.',
    ),
    titleColor: text("The titles' colour, if not the usual."),
    titleAlign: choice(['left', 'center']),
    backdrop: text(
      "A picture id under every content slide (a light texture, the reference's background art). Keep it quiet: the words go on it.",
    ),
  },
}

/**
 * Only layout is required, and only fields that many layouts share are listed. The others are
 * known to the model from layoutDescriptions alone, each of which becomes a line starting with "-
 * " below the heading. A field that is missing there is still let through by the schema, but the
 * model has no way to learn of it.
 */
const slides = {
  type: 'array',
  description: ['The slides, in order. Layouts and their fields:', ...layoutDescriptions].join('\n- '),
  items: {
    ...anyFields,
    properties: {
      layout: choice(slideLayouts),
      title: text(),
      subtitle: text(),
      notes: text('What to say over this slide.'),
      build: flag('Its points appear one click at a time.'),
    },
    required: ['layout'],
  },
}

/**
 * Numbers mean the slides of the deck named by from, counted from 1, while after can also be 0.
 * With {after: 2, insert: [a, b]} the two come between the old slides 2 and 3. What set holds is a
 * whole slide, not a patch, so fields left out of it aren't described as carried over. Unlike in
 * slides, the schema asks for no layout in set or insert.
 */
const edits = {
  type: 'array',
  description:
    'With from: [{slide: n, set: {a whole new slide}}] replaces slide n (numbered as in that deck), [{slide: n, remove: true}] takes it out, [{after: n, insert: [slides]}] adds slides after slide n (0: at the start).',
  items: {
    type: 'object',
    properties: {
      slide: integer(),
      set: anyFields,
      remove: flag(),
      after: integer(),
      insert: { type: 'array', items: anyFields },
    },
  },
}

/**
 * Two ways of calling share these arguments: slides for a new deck, or from with edits for a new
 * version of an old one. The look (theme, accent, style, template and so on) can go with either.
 * In fixedWords the key is what the template's page says now and the value what replaces it.
 */
export const makeSlidesToolDef = functionTool('make_slides', description, {
  title: text("The deck's title (also its file name)."),
  theme: choice(
    themeNames,
    "clarity: white with deep blue (the default; right for most research talks). band: titles in a band of the main colour, like a university's or a funding body's template (defences, grant reviews, formal reports). ink: dark, for tech talks and big screens. paper: warm paper with serif titles (humanities, a classic look).",
  ),
  accent: text('A main colour instead of the theme\'s, "#RRGGBB" (the university\'s colour, if the user gives it).'),
  footer: text("Short text at the foot of each slide: the talk's short title · the speaker."),
  logo: text("A picture id: a logo (the university's, the lab's) in the corner of every slide and on the cover."),
  transition: choice(
    slideTransitions,
    "How every slide comes in: fade (subtle, good for most), push, morph (PowerPoint's smooth transition, 平滑, between similar slides), none (default).",
  ),
  template: text(
    'A PowerPoint file the user sent, by its id (t1), or one in an open folder, by its path: the deck is made in it — on its own pages, in its colours and typefaces. Use it whenever the user gives a template or asks for the look of a file they sent. Then give footer only where each of its slides names its talk or event. "none" stops using one.',
  ),
  fixedWords: {
    ...anyFields,
    description:
      'Where the pages of the template themselves say the name or the day of an old talk, what they are to say instead, in no more letters ("" for nothing): {"Budget 2019": "Budget 2026"}.',
  },
  style,
  slides,
  from: text(
    'To change a deck made before: its id (d1). Give edits (and title / theme / accent / footer / logo / transition / style / template to change those); leave out slides.',
  ),
  edits,
})
