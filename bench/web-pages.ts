/** Web pages of twenty kinds, as saved from their sites: what is their text, and what only stands around it. */
export interface SavedPage {
  /**
   * Also the title of the page, where it counts neither as text nor as rest.
   */
  kind: string
  html: string
  /** Pieces of the text, and of the rest, each unlike all others. */
  text: string[]
  rest: string[]
}

/** Writes pieces for a page and remembers on which side they belong. */
interface Pen {
  /** Sentences of the page's text. */
  say(sentences?: number): string
  /** A few words of it, as in headings, list items and cells. */
  note(): string
  /** The same for what stands around it. */
  aside(sentences?: number): string
  label(): string
  /** Links of menus and lists. */
  links(count: number): string
}

/**
 * The four English lists fill the slots of one sentence: subject, act, number, thing, end. Every
 * entry must read well with every entry of the others, since `sentence` combines them by number
 * alone.
 */
const subjects = [
  'The harbour master',
  'A young engineer',
  'The city council',
  'Her eldest brother',
  'The night ferry',
  'An old survey',
  'The repair crew',
  'Most of the visitors',
]
const acts = [
  'counted',
  'described',
  'left behind',
  'asked for',
  'compared',
  'was praised for',
  'paid for',
  'drew a map of',
]
/**
 * `label` takes entry `n % 8` of this list without asking for its length. With fewer than eight
 * entries some labels would begin with `undefined`; entries beyond the eighth would appear in
 * sentences only.
 */
const things = [
  'wooden boats',
  'granite blocks',
  'weather reports',
  'glass lamps',
  'unpaid letters',
  'tide tables',
  'copper pipes',
  'painted signs',
]
const ends = [
  'before the winter came',
  'although nobody had asked',
  'which surprised the press',
  'as the law demands',
  'and went home early',
  'when the wind had dropped',
]
const chinese = [
  '港口管理处在去年冬天清点了',
  '年轻的工程师在报告里提到',
  '市议会经过长时间的讨论，决定购买',
  '老灯塔的看守人每天记录',
  '当地居民至今还保存着',
]
/**
 * Each entry begins with the one-character measure word that Chinese puts between a number and its
 * noun. `label` relies on this: it skips that character and takes the next three. It also relies
 * on there being five entries, as it picks by `n % 5`.
 */
const chineseThings = [
  '艘木船，其中大部分仍能出海',
  '块花岗岩，它们来自北方的山区',
  '封没有寄出的信，内容十分有趣',
  '盏玻璃灯，每盏都有编号',
  '张潮汐表，误差不超过三分钟',
]

/**
 * One counter for all pages and both languages, raised by each sentence and label. The pages are
 * built when the module loads, in the order of `savedPages`, so a piece added to one page
 * renumbers all pieces after it. The first piece gets 101, so all numbers have at least three
 * digits.
 */
let count = 100

function sentence(isChinese: boolean): string {
  const n = ++count
  // A larger step makes a list move on more slowly: step 1 changes the entry with each number,
  // step 5 with every fifth. For n = 115 the subject is entry 115 % 8 = 3, the act entry 38 % 8 =
  // 6, the thing entry 23 % 8 = 7 and the end entry 57 % 6 = 3, counted from 0: "Her eldest
  // brother paid for 115 painted signs, as the law demands."
  const pick = (list: string[], step: number) => list[Math.floor(n / step) % list.length]
  if (isChinese) return `${pick(chinese, 1)}${n}${pick(chineseThings, 2)}。`
  // The words repeat after 120 numbers: 101 and 221 pick the same four entries. Only the number
  // inside keeps the two sentences apart, so it must stay in the text.
  return `${pick(subjects, 1)} ${pick(acts, 3)} ${n} ${pick(things, 5)}, ${pick(ends, 2)}.`
}

function label(isChinese: boolean): string {
  const n = ++count
  // In English 101 gives `tide tables no. 101`. In Chinese 201 gives `第201号花岗岩`, the second entry
  // without its measure word.
  return isChinese ? `第${n}号${chineseThings[n % 5]?.slice(1, 4)}` : `${things[n % 8]} no. ${n}`
}

/**
 * Builds one page and its two lists in a single pass. `body` gets a pen whose methods return a
 * piece for the markup and at the same time file it under text or rest. The lists therefore match
 * the HTML as long as `body` puts each returned piece into it exactly once.
 */
function savedPage(kind: string, body: (pen: Pen) => string, isChinese = false): SavedPage {
  const [text, rest]: string[][] = [[], []]
  const keep = (list: string[] | undefined, piece: string) => {
    list?.push(piece)
    return piece
  }
  // Files each sentence as a piece of its own, so `say(3)` adds three entries to the list though
  // it returns one string. English sentences are joined by a space, Chinese ones by nothing.
  const several = (list: string[] | undefined, sentences: number) =>
    Array.from({ length: sentences }, () => keep(list, sentence(isChinese))).join(isChinese ? '' : ' ')
  const pen: Pen = {
    say: (sentences = 3) => several(text, sentences),
    note: () => keep(text, label(isChinese)),
    aside: (sentences = 1) => several(rest, sentences),
    label: () => keep(rest, label(isChinese)),
    // The address is made before `pen.label()` raises the counter, so it is one behind its label:
    // the first link of the first page leads to `/101` and is labelled no. 102.
    links: number => Array.from({ length: number }, () => `<li><a href="/${count}">${pen.label()}</a></li>`).join(''),
  }
  const html = `<!doctype html><html><head><meta charset="utf-8"><title>${kind}</title></head><body>${body(pen)}</body></html>`
  return { kind, html, text: text ?? [], rest: rest ?? [] }
}

/**
 * Calls `write` anew for each turn, so each copy gets pieces of its own. `String.repeat` would put
 * the same piece into the page several times, but into its list only once.
 */
const times = (number: number, write: (index: number) => string) =>
  Array.from({ length: number }, (_, i) => write(i)).join('')
/**
 * Three sentences to a paragraph, by the default of `say`: `paragraphs(pen, 4)` files twelve
 * pieces.
 */
const paragraphs = (pen: Pen, number: number) => times(number, () => `<p>${pen.say()}</p>`)

/**
 * In each template the choice of pen method decides the side, whatever the element: `say` and
 * `note` file a piece as text, `aside`, `label` and `links` as rest. So the bold words beside each
 * forum post are text, while the comments under the blog post are rest. Words written straight
 * into a template, such as "See" in the encyclopedia, are in neither list.
 */
export const savedPages: SavedPage[] = [
  savedPage(
    'news',
    pen => `<header class="site-header"><a href="/">${pen.label()}</a><nav><ul>${pen.links(12)}</ul></nav></header>
    <main><article class="story"><h1>${pen.note()}</h1><p class="standfirst">${pen.say(1)}</p><div class="share-tools"><span>${pen.label()}</span></div>
    <figure><img src="a.jpg" alt=""><figcaption>${pen.say(1)}</figcaption></figure>${paragraphs(pen, 4)}
    <aside class="promo"><h3>${pen.label()}</h3><p>${pen.aside()}</p></aside>${paragraphs(pen, 4)}</article></main>
    <section class="more-stories"><h2>${pen.label()}</h2><ul>${pen.links(8)}</ul></section><footer><p>${pen.aside(2)}</p></footer>`,
  ),
  savedPage(
    'blog with many comments',
    pen => `<div id="page"><div id="masthead"><h1><a href="/">${pen.label()}</a></h1><p>${pen.aside()}</p></div>
    <div id="content"><div class="post hentry"><h2 class="entry-title">${pen.note()}</h2><div class="entry-content">${paragraphs(pen, 6)}<ul><li>${pen.note()}</li><li>${pen.note()}</li></ul>${paragraphs(pen, 1)}</div></div>
    <div id="comments" class="comments-area"><ol class="comment-list">${times(8, () => `<li class="comment"><div class="comment-body"><b>${pen.label()}</b><p>${pen.aside(2)}</p></div></li>`)}</ol></div></div>
    <div id="sidebar" class="widget-area"><div class="widget"><ul>${pen.links(10)}</ul></div><div class="widget"><p>${pen.aside(2)}</p></div></div></div>`,
  ),
  savedPage(
    'documentation',
    pen => `<div class="layout"><div class="sidebar-container" role="navigation"><ul>${pen.links(40)}</ul></div>
    <main class="doc"><nav aria-label="breadcrumb"><ul>${pen.links(3)}</ul></nav><div class="markdown"><h1>${pen.note()}</h1><p>${pen.say()}</p><h2>${pen.note()}</h2><p>${pen.say(2)}</p>
    <pre><code>${pen.note()}\n  ${pen.note()}\n</code></pre><table><thead><tr><th>${pen.note()}</th><th>${pen.note()}</th></tr></thead><tbody>${times(6, () => `<tr><td>${pen.note()}</td><td>${pen.note()}</td></tr>`)}</tbody></table>
    <h2>${pen.note()}</h2>${paragraphs(pen, 2)}<ol>${times(4, () => `<li>${pen.say(1)}</li>`)}</ol></div><div class="pagination-nav"><a href="/next">${pen.label()}</a></div></main></div>`,
  ),
  savedPage('question with answers', pen => {
    // Writes one post. Each call files ten pieces as text (six sentences, the code, three
    // sentences) and three as rest: the button, the menu link and the comment.
    const post = (
      kind: string,
    ) => `<div class="${kind}"><div class="post-layout"><div class="votecell"><button>${pen.label()}</button></div>
      <div class="postcell"><div class="s-prose js-post-body">${paragraphs(pen, 2)}<pre><code>${pen.note()}</code></pre>${paragraphs(pen, 1)}</div><div class="post-menu actions"><a href="/s">${pen.label()}</a></div></div>
      <div class="js-comments comments"><ul><li><span>${pen.aside()}</span></li></ul></div></div></div>`
    // One question and three answers with the heading make 4 × 10 + 1 = 41 pieces of text. The
    // menus add 24 labels to the 4 × 3 pieces of rest, 36 in all.
    return `<header role="banner"><ol>${pen.links(6)}</ol></header><div class="container"><div id="left-sidebar"><ul>${pen.links(6)}</ul></div><div id="content">
      <div id="question-header"><h1>${pen.note()}</h1></div><div id="mainbar">${post('question')}<div id="answers">${times(3, () => post('answer'))}</div></div>
      <div id="sidebar"><ul>${pen.links(12)}</ul></div></div></div>`
  }),
  savedPage(
    'forum thread in tables',
    pen => `<table width="100%"><tr><td><a href="/">${pen.label()}</a></td><td><a href="/faq">${pen.label()}</a></td></tr></table>
    <h1>${pen.note()}</h1><table class="forumline" width="100%">${times(6, () => `<tr><td width="150"><b>${pen.note()}</b></td><td><table><tr><td>${pen.say(5)}</td></tr></table></td></tr>`)}</table>
    <table><tr><td>${pen.aside()}</td></tr></table>`,
  ),
  savedPage(
    'encyclopedia',
    pen => `<div id="mw-navigation" role="navigation"><ul>${pen.links(20)}</ul></div><div id="content"><h1 id="firstHeading">${pen.note()}</h1><div id="bodyContent"><div class="mw-parser-output">
    <table class="infobox"><tbody>${times(5, () => `<tr><th>${pen.note()}</th><td>${pen.note()}</td></tr>`)}</tbody></table>
    ${times(5, () => `<h2>${pen.note()}</h2><p>${pen.say(2)} See <a href="/a">${pen.note()}</a> and <a href="/b">${pen.note()}</a>. ${pen.say(2)}</p><p>${pen.say()}</p>`)}</div></div></div>
    <footer id="footer"><ul>${pen.links(5)}</ul></footer>`,
  ),
  savedPage(
    'recipe',
    pen => `<div class="newsletter-popup modal"><p>${pen.aside(2)}</p></div><div class="container"><h1>${pen.note()}</h1><div class="recipe-intro">${paragraphs(pen, 3)}</div>
    <div class="recipe-card"><div class="ingredients"><h2>${pen.note()}</h2><ul>${times(10, () => `<li>${pen.note()}</li>`)}</ul></div>
    <div class="instructions"><h2>${pen.note()}</h2><ol>${times(7, () => `<li>${pen.say(2)}</li>`)}</ol></div></div>
    <div class="more-to-cook"><h3>${pen.label()}</h3><ul>${pen.links(6)}</ul></div></div>`,
  ),
  savedPage(
    'text between line breaks',
    pen => `<center><a href="/">${pen.label()}</a> | <a href="/b">${pen.label()}</a></center><font size="5">${pen.note()}</font><br><br>
    <div>${times(8, () => `${pen.say()}<br><br>`)}</div><hr><a href="/up">${pen.label()}</a>`,
  ),
  savedPage(
    'Chinese news',
    pen => `<div class="top-nav"><ul>${pen.links(15)}</ul></div><div class="main-content"><h1 class="main-title">${pen.note()}</h1><div class="article-content-left"><div class="article" id="artibody">${paragraphs(pen, 7)}
    <p class="show_author">${pen.note()}</p></div><div class="list-b"><ul>${pen.links(10)}</ul></div></div><div class="article-content-right"><ul>${pen.links(12)}</ul></div></div><div class="footer"><p>${pen.aside(2)}</p></div>`,
    true,
  ),
  savedPage(
    'Chinese question with answers',
    pen => `<div class="AppHeader"><ul>${pen.links(6)}</ul></div><div class="QuestionHeader"><h1>${pen.note()}</h1></div><div class="Question-main"><div class="List">
    ${times(4, () => `<div class="List-item"><div class="ContentItem AnswerItem"><div class="RichContent"><span class="RichText">${paragraphs(pen, 3)}</span></div><div class="ContentItem-actions"><button>${pen.label()}</button></div></div></div>`)}</div>
    <div class="Question-sideColumn"><ul>${pen.links(8)}</ul></div></div>`,
    true,
  ),
  savedPage(
    'invented class names',
    pen => `<div class="css-1a2b"><div class="css-x9"><a href="/">${pen.label()}</a><a href="/2">${pen.label()}</a></div><div class="css-77"><div class="css-q1"><span>${pen.note()}</span></div>
    ${times(9, () => `<div class="css-p0"><span>${pen.say()}</span></div>`)}</div><div class="css-zz">${times(6, () => `<div><a href="/t">${pen.label()}</a></div>`)}</div></div>`,
  ),
  savedPage('built by a script', pen => {
    // The pieces are filed while this string is built, though the HTML will hold it only inside a
    // script: `root` stays empty until that script has run.
    const article = `<header><nav><ul>${pen.links(5)}</ul></nav></header><main><h1>${pen.note()}</h1>${paragraphs(pen, 6)}</main>`
    // `JSON.stringify` turns the markup into a string literal. The backslash put into each closing
    // tag changes nothing in the string's value, but keeps the HTML parser from meeting a closing
    // tag inside the script.
    return `<div id="root"></div><script>document.getElementById('root').innerHTML = ${JSON.stringify(article).replaceAll('</', '<\\/')}</script>`
  }),
  savedPage(
    'product',
    pen => `<header><ul>${pen.links(10)}</ul></header><div id="dp"><h1>${pen.note()}</h1><div id="featurebullets"><ul>${times(5, () => `<li>${pen.say(1)}</li>`)}</ul></div><div id="productDescription">${paragraphs(pen, 3)}</div>
    <table id="specs">${times(8, () => `<tr><th>${pen.note()}</th><td>${pen.note()}</td></tr>`)}</table><div class="carousel"><ul>${pen.links(10)}</ul></div></div><footer><ul>${pen.links(20)}</ul></footer>`,
  ),
  savedPage(
    'release notes',
    pen =>
      `<nav><ul>${pen.links(8)}</ul></nav><div class="changelog"><h1>${pen.note()}</h1>${times(4, () => `<h2>${pen.note()}</h2><ul>${times(6, () => `<li>${pen.say(1)}</li>`)}</ul>`)}</div><footer>${pen.aside()}</footer>`,
  ),
  savedPage(
    'project with a readme',
    pen => `<div class="header-wrapper"><ul>${pen.links(10)}</ul></div><main><div class="repository-content"><div class="Layout-main"><div class="Box"><article class="markdown-body entry-content container-lg"><h1>${pen.note()}</h1><p>${pen.say(2)}</p><h2>${pen.note()}</h2>
    <pre>${pen.note()}</pre>${paragraphs(pen, 3)}<ul>${times(5, () => `<li>${pen.note()}</li>`)}</ul></article></div></div><div class="Layout-sidebar"><p>${pen.aside()}</p><ul>${pen.links(8)}</ul></div></div></main>`,
  ),
  savedPage(
    'abstract of a paper',
    pen => `<div id="header"><ul>${pen.links(4)}</ul></div><div id="content"><div class="leftcolumn"><div id="abs"><h1 class="title">${pen.note()}</h1><div class="authors"><a href="/a1">${pen.note()}</a>, <a href="/a2">${pen.note()}</a></div>
    <blockquote class="abstract">${pen.say(8)}</blockquote><table><tr><td>${pen.note()}</td><td>${pen.note()}</td></tr></table></div></div><div class="extra-services"><ul>${pen.links(14)}</ul></div></div>`,
  ),
  savedPage(
    'authority with a cookie notice',
    pen => `<div id="cookie-banner" class="cookie-consent"><p>${pen.aside(3)}</p><button>${pen.label()}</button></div><div class="govuk-width-container"><div class="breadcrumbs"><ol>${pen.links(3)}</ol></div>
    <main role="main"><h1>${pen.note()}</h1><div class="govspeak">${paragraphs(pen, 2)}<dl>${times(5, () => `<dt>${pen.note()}</dt><dd>${pen.say(2)}</dd>`)}</dl>${paragraphs(pen, 2)}</div></main></div><footer role="contentinfo"><ul>${pen.links(12)}</ul></footer>`,
  ),
  savedPage(
    'interview',
    pen => `<div class="wrap"><div class="logo"><a href="/">${pen.label()}</a></div><h1>${pen.note()}</h1><div class="body-text">${times(8, () => `<p><strong>${pen.note()}</strong></p><p>${pen.say(2)}</p>`)}<blockquote><p>${pen.say(1)}</p></blockquote></div>
    <div class="author-box"><p>${pen.aside(2)}</p></div></div>`,
  ),
  savedPage(
    'story that fades in',
    pen => `<style>.reveal { opacity: 0; transform: translateY(20px) }</style><nav><ul>${pen.links(5)}</ul></nav><main>
    <section><h1>${pen.note()}</h1><p>${pen.say()}</p></section>${times(5, () => `<section class="reveal"><h2>${pen.note()}</h2>${paragraphs(pen, 2)}</section>`)}</main>`,
  ),
  savedPage(
    'live ticker',
    pen => `<header><ul>${pen.links(8)}</ul></header><div class="live"><h1>${pen.note()}</h1><div class="stream">${times(10, () => `<div class="entry"><time>${pen.note()}</time><h3>${pen.note()}</h3><div class="entry-text"><p>${pen.say(2)}</p></div></div>`)}</div></div>
    <div class="bottom-row"><ul>${pen.links(9)}</ul></div>`,
  ),
]
