/*
 * Chooses the form for a text once `useDocument` has read it. A notebook is typeset, Markdown and
 * web pages get a switch between page and source, and the rest is shown as code. The switch goes
 * through `PreviewTools`, so it stands in the panel's head, away from the text.
 */
import { type ReactNode, useState } from 'react'
import { lookUp } from '../../shared/basics/look-up'
import { isWebPage } from '../../shared/formats/file-kinds'
import { translate } from '../../shared/texts/translate'
import { codeLanguage } from '../content/code/languages'
import { Markdown } from '../content/markdown/Markdown'
import { PanelNote } from '../content/panel/PanelNote'
import { WebPage } from '../content/web/WebPage'
import { SegmentedControl } from '../kit/forms/SegmentedControl'
import { FileIcon } from '../kit/icons'
import { CodeView, CutHint, longestText } from './CodeView'
import type { FileViewProps } from './file-view'
import { PreviewSpinner } from './PreviewSpinner'
import { PreviewTools } from './PreviewTools'
import { useDocument } from './use-document'

/** A text in the form it was written for: typeset, as a notebook, or as code. */
export function TextPreview(file: FileViewProps) {
  const { extension, address, line } = file
  const reading = useDocument('text', file)
  if (!reading) return <PreviewSpinner />
  if (!reading.content) return <PanelNote icon={FileIcon}>{reading.reason ?? translate('文件已损坏')}</PanelNote>
  const { text, notebook } = reading.content
  // Compared with undefined, since a notebook may be an empty string. One that couldn't be read as
  // a notebook goes on to the code view.
  if (notebook !== undefined) return <MarkdownPage text={notebook} />
  // The ending has to come in lower case: "MD" would fall through to the code view.
  if (extension === 'md' || extension === 'markdown') {
    return (
      <PageOrSource text={text} lang="markdown">
        <MarkdownPage text={text} />
      </PageOrSource>
    )
  }
  // The text is asked as well as the ending, since a "letter.doc" may hold HTML.
  if (isWebPage(extension, text)) {
    return (
      <PageOrSource text={text} lang="html">
        <WebPage html={text} path={address} />
      </PageOrSource>
    )
  }
  // Only this form is given the `line` to be seen first.
  return <CodeView text={text} lang={previewLanguage(extension)} line={line} />
}

/** What is written in it, and how. */
function PageOrSource({ children, text, lang }: { children: ReactNode; text: string; lang: string }) {
  // Only the chosen form is mounted, so coming back from the source builds the page anew.
  const [form, setForm] = useState<'page' | 'source'>('page')
  return (
    <>
      <PreviewTools>
        <SegmentedControl<'page' | 'source'>
          value={form}
          onChange={setForm}
          options={[
            { value: 'page', label: translate('排版') },
            { value: 'source', label: translate('源码') },
          ]}
        />
      </PreviewTools>
      {form === 'page' ? children : <CodeView text={text} lang={lang} />}
    </>
  )
}

/**
 * The hint gets the whole text, to know its length, but only the first `longestText` characters
 * are typeset.
 */
function MarkdownPage({ text }: { text: string }) {
  return (
    <>
      <CutHint text={text} />
      <div className="pv-scroll">
        <article className="doc-page md-page">
          <Markdown text={text.slice(0, longestText)} idPrefix="preview" artifacts={false} />
        </article>
      </div>
    </>
  )
}

/** Endings of file names that nobody writes after a code fence, by the highlighter's name for what is in them. */
const onlyInFileNames: Record<string, string> = {
  jsonl: 'json',
  cfg: 'ini',
  conf: 'ini',
  bib: 'latex',
  jl: 'julia',
  proto: 'protobuf',
}

/** How the code in a file is coloured. */
function previewLanguage(extension: string): string {
  // The table goes first, so "jsonl" gives "json"; endings that it lacks are left to
  // `codeLanguage`.
  return lookUp(onlyInFileNames, extension) ?? codeLanguage(extension)
}
