/*
 * Holds a sample talk in the loose form that the normalizers accept, first as a record keyed by
 * layout and then as a list of slides. The record's type demands an entry for each usual layout,
 * so adding a layout to SlideLayout stops this from type-checking until a sample is written. The
 * canvas slide uses aliases and shorthand on purpose-built paths: "arrow" with only a width,
 * "circle", "svg" with `code`, a curve with `from` and `to`, an opacity of 80. Tidying these into
 * plain types would leave those readings without a sample.
 */
import type { SlideLayout } from '../../../shared/slides/deck'

/**
 * The one series has three values for three labels; normalizeChart reports a fault when the two
 * counts differ, so a label added here needs a value as well. `highlight` repeats a label word for
 * word, unlike the table's, which is a row number. The chart slide holds this object under its own
 * `chart` field, beside the slide's title and takeaway.
 */
const chart = {
  type: 'bar',
  labels: ['Dense', 'Local', 'Ours'],
  series: [{ name: 'Memory', values: [30, 11, 4] }],
  unit: 'GB',
  highlight: 'Ours',
}
/**
 * Spread into both the table slide and the table element of the canvas. The spread is shallow, so
 * the two share the same `rows` and `header` arrays, and a change made in place to one shows in
 * the other. `highlight` counts body rows from 0: 2 is the "Ours" row, and it is the highest value
 * that three rows allow. On the canvas element, `size: 12` stands beside these fields.
 */
const table = {
  header: ['Method', 'Accuracy', 'Memory'],
  rows: [
    ['Dense', '91.4', '32 GB'],
    ['Local', '88.9', '11 GB'],
    ['Ours', '**91.6**', '**4 GB**'],
  ],
  highlight: 2,
}

/** All but those that are the template's own. */
export type UsualLayout = Exclude<SlideLayout, 'design'>

/** A talk with one slide of every layout, as a model writes it. It shows the picture i1. */
export const everyLayout: Record<UsualLayout, object> = {
  title: {
    title: 'Sparse attention for long documents',
    subtitle: '长文档的稀疏注意力',
    authors: 'Li Wei, Ada Novak',
    affiliation: 'Harbour University',
    date: '2026',
  },
  agenda: { items: ['The problem', 'Our method', 'Results'], current: 2 },
  section: { title: 'Our method', subtitle: 'Keep what matters', number: '02' },
  bullets: {
    title: 'Memory grows with the square of length',
    bullets: [
      'Every token looks at **every** other',
      { text: '显存是瓶颈', sub: ['32 GB at 16k tokens'] },
      'Most weights are near zero',
    ],
    kicker: 'Most of the work is wasted',
    build: true,
    notes: 'Pause here.',
  },
  statement: { title: 'Key question', statement: 'Can a model learn **where** to look?' },
  figure: {
    title: 'A router picks the blocks',
    mermaid: 'flowchart LR\n  A[Tokens] --> B[Router] --> C[Attention]',
    caption: 'One layer',
    bullets: ['Learned', 'Cheap'],
  },
  'two-column': {
    title: 'Pattern and cost',
    left: { image: 'i1', caption: 'Attention map' },
    right: { bullets: ['Blocks of 64', 'Eight for each query'] },
    leftTitle: 'Pattern',
    rightTitle: 'Cost',
  },
  comparison: {
    title: 'Learned beats fixed',
    columns: [
      { heading: 'Fixed', points: ['Misses far links'] },
      { heading: 'Learned', points: ['Finds them'], good: true },
    ],
  },
  table: { title: 'As accurate, in an eighth of the memory', ...table },
  metrics: {
    title: 'In numbers',
    metrics: [
      { value: '8×', label: 'less memory' },
      { value: '91.6%', label: 'accuracy', note: '+0.2' },
    ],
  },
  equation: {
    title: 'Only chosen keys count',
    equation: String.raw`y_i = \sum_{j \in S_i} \frac{e^{q_i k_j}}{Z_i} v_j`,
    where: [{ symbol: 'S_i', meaning: 'the chosen keys' }],
  },
  chart: { title: 'Memory at 16k tokens', chart, takeaway: 'An eighth of dense attention' },
  timeline: {
    title: 'The plan',
    steps: [
      { label: '2024.09', text: 'Idea' },
      { label: '2025.03', text: 'Kernel' },
      { label: '2026.01', text: 'Release' },
    ],
  },
  pipeline: {
    title: 'Three steps',
    steps: [
      { label: 'Pool', text: 'Blocks of keys' },
      { label: 'Route', text: 'Top eight' },
      { label: 'Attend', text: 'Exactly' },
    ],
  },
  cards: {
    title: '三项贡献',
    cards: [
      { title: '路由器', text: '学习看哪里' },
      { title: '内核', text: '线性显存' },
      { title: '基准', text: '十二项任务' },
    ],
  },
  framework: {
    title: '研究框架',
    goal: '长文档的高效理解',
    goalLabel: '总体目标',
    parts: [
      { title: '理论', items: ['误差界'] },
      { title: '系统', items: ['内核', '调度'] },
    ],
    base: '开源实现',
  },
  profile: {
    name: 'Li Wei',
    role: 'Lecturer\nHarbour University',
    photo: 'i1',
    items: [{ time: '2020', text: 'PhD' }],
    honors: ['Best paper'],
  },
  papers: {
    title: 'Earlier work',
    items: [
      { venue: 'ACL', year: '2024', title: 'Block routing', authors: 'Li, Novak' },
      { venue: 'TACL', year: '2025', title: 'Long recall' },
    ],
  },
  image: { title: 'What it looks at', text: 'Layer 12', image: 'i1' },
  quote: { quote: 'The art of being wise is the art of knowing what to overlook.', author: 'William James' },
  references: { items: ['Li, W. Block routing. 2024.', 'Novak, A. Long recall. 2025.'] },
  end: { title: 'Thank you', contact: 'li@example.org' },
  canvas: {
    title: 'Placed by hand',
    elements: [
      {
        type: 'box',
        x: 56,
        y: 120,
        w: 260,
        h: 160,
        fill: 'surface',
        border: '1px dashed #888',
        radius: 8,
        opacity: 80,
      },
      { type: 'text', x: 72, y: 136, w: 228, text: 'Queries', bold: true, color: 'accent', step: 1 },
      { type: 'bullets', x: 72, y: 176, w: 228, h: 90, items: ['one', 'two'], marker: '1.' },
      { type: 'arrow', x: 330, y: 200, w: 90 },
      { type: 'curve', from: [186, 290], to: [430, 400], bend: 30, arrow: true },
      { type: 'path', d: 'M 56 460 L 300 460', dash: 'dotted' },
      { type: 'circle', x: 60, y: 380, w: 40, h: 40, fill: 'accent2' },
      { type: 'image', x: 440, y: 120, w: 200, h: 160, image: 'i1', fit: 'cover', crop: [10, 0, 10, 0] },
      { type: 'equation', x: 660, y: 170, w: 240, latex: String.raw`O(n \log n)` },
      {
        type: 'svg',
        x: 440,
        y: 340,
        w: 120,
        h: 120,
        code: '<svg viewBox="0 0 10 10"><circle cx="5" cy="5" r="4" fill="teal"/></svg>',
      },
      { type: 'table', x: 590, y: 320, w: 314, ...table, size: 12 },
    ],
  },
  html: {
    title: 'Designed as a page',
    html: '<div style="position:absolute;left:56px;top:130px;width:848px;display:flex;gap:32px"><img src="i1" width="320"><p style="flex:1;margin:0;padding:20px;background:#F2F5F9;font-size:20px">Each box becomes a <b>shape</b>.</p></div>',
  },
}

/**
 * The slides come in the order in which the layouts are written above, each with its key as
 * `layout`: the first is {layout: 'title', title: 'Sparse attention for long documents', …}. The
 * fields are spread after it, so a sample with a `layout` field of its own would override the key.
 * Only the outer object of each slide is new; nested lists and records are shared with
 * `everyLayout`, so code that changes them in place should work on a copy.
 */
export const talk = Object.entries(everyLayout).map(([layout, fields]) => ({ layout, ...fields }))
