import { existsSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'

/** Pages that others wrote: manuals from Debian's packages, made by many different programs. */
interface Manual {
  package: string
  /** Below /usr/share. */
  folder: string
  /** The element that holds a page's text, by the word of its makers. */
  main: string
}

/** `npm run bench` installs some of them; the others are measured where they are installed. */
const manuals: Manual[] = [
  { package: 'python-flask-doc', folder: 'doc/python-flask-doc/html', main: '[role=main]' },
  { package: 'mkdocs-doc', folder: 'doc/mkdocs/html', main: '[role=main]' },
  { package: 'git-doc', folder: 'doc/git-doc', main: '#content' },
  { package: 'debian-reference-zh-cn', folder: 'debian-reference', main: '.chapter, .preface, .appendix' },
  { package: 'python3.11-doc', folder: 'doc/python3.11/html', main: '[role=main]' },
  { package: 'python-django-doc', folder: 'doc/python-django-doc/html', main: '#yui-main' },
  { package: 'postgresql-doc-15', folder: 'doc/postgresql-doc-15/html', main: 'body > :is(.sect1, .refentry)' },
  { package: 'apache2-doc', folder: 'doc/apache2-doc/manual/en', main: '#page-content' },
  { package: 'nodejs-doc', folder: 'doc/nodejs/api', main: '#apicontent' },
  { package: 'sqlite3-doc', folder: 'doc/sqlite3', main: '.fancy' },
  { package: 'cppreference-doc-en-html', folder: 'cppreference/doc/html/en', main: '#content' },
  { package: 'libglib2.0-doc', folder: 'gtk-doc/html/glib', main: '.refentry' },
  { package: 'cargo-doc', folder: 'doc/cargo/doc', main: '#main-content' },
  { package: 'libeigen3-doc', folder: 'doc/libeigen3-dev/html', main: '.contents' },
]

const pagesOfEach = 10
/** A page with less is a stub or a table of contents. */
const leastText = 1500
const largestFile = 600_000

export interface ManualPage {
  name: string
  /** What its main element shows. */
  text: string
}

/** Shows the pages one after the other, spread evenly over each manual. */
export async function* manualPages(page: Page, shared = '/usr/share'): AsyncIterable<ManualPage> {
  for (const manual of manuals) {
    const folder = join(shared, manual.folder)
    const files = pagesIn(folder)
    const step = Math.ceil(files.length / pagesOfEach)
    for (let from = 0; from < files.length; from += step) {
      for (const file of files.slice(from, from + step)) {
        await page.goto(pathToFileURL(join(folder, file)).href)
        const text = await page.evaluate(unmark, manual.main).catch(() => '') // it only leads to another page
        if (text.length < leastText) continue
        yield { name: `${manual.package} ${file}`, text }
        break
      }
    }
  }
}

function pagesIn(folder: string): string[] {
  const names = existsSync(folder) ? readdirSync(folder, { recursive: true, encoding: 'utf8' }) : []
  const sizeOf = (name: string) => statSync(join(folder, name), { throwIfNoEntry: false })?.size ?? 0
  return names
    .filter(name => name.endsWith('.html') && !/index|source|src\/|_modules\/|members/i.test(name))
    .filter(name => sizeOf(name) > 4 * leastText && sizeOf(name) < largestFile)
    .sort()
}

/** Runs in the page. Takes away all that would give the main element away, and answers its text. */
function unmark(selector: string): string {
  const main = document.querySelector(selector)
  if (!main) return ''
  const plain = (marked: Element) => {
    const block = document.createElement('div')
    block.append(...marked.childNodes)
    marked.replaceWith(block)
    return block
  }
  const block = plain(main)
  for (const other of document.querySelectorAll('main, article, [role=main]')) plain(other)
  // biome-ignore lint/performance/useDomNodeTextContent: only what is seen counts
  return block.innerText
}
