import { memo, useRef } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { IconSwap } from '../../kit/IconSwap'
import { CheckIcon, CopyIcon, ShowIcon } from '../../kit/icons'
import { useLateLibrary } from '../../kit/late-library'
import { openArtifact } from '../../state'
import { detectArtifactKind, guessArtifactTitle } from '../artifacts/artifact'
import { artifactRegistry } from '../artifacts/registry'
import { useCopyFlag } from '../copy-text'
import { CodePainter, highlighter } from './highlight'
import { codeLanguageLabel } from './languages'
import './code.css'

interface CodeBlockProps {
  /** Under which the code can be seen beside the chat, when it is a page or a picture. */
  id: string
  code: string
  lang: string
  /** It appeared while its answer was being written. */
  enter?: boolean
  /** More is coming. */
  growing?: boolean
}

export function CodeBlock({ id, code, lang, enter = false, growing = false }: CodeBlockProps) {
  return (
    <div className={classNames('code-block', enter && 'enter')}>
      <div className="code-head">
        <span className="code-lang">{codeLanguageLabel(lang)}</span>
        <PreviewButton id={id} code={code} lang={lang} />
        <CopyButton code={code} />
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls what has the focus */}
      <pre tabIndex={0}>
        <PaintedCode code={code} lang={lang} growing={growing} />
      </pre>
    </div>
  )
}

function PreviewButton({ id, code, lang }: Pick<CodeBlockProps, 'id' | 'code' | 'lang'>) {
  const kind = detectArtifactKind(lang, code, false)
  if (!kind) return null
  const open = () => {
    artifactRegistry.set({ id, kind, title: guessArtifactTitle(kind, code), code, complete: true })
    openArtifact(id)
  }
  return (
    <button type="button" className="code-btn" onClick={open}>
      <ShowIcon />
      {translate('预览')}
    </button>
  )
}

function CopyButton({ code }: { code: string }) {
  const [copied, copy] = useCopyFlag()
  return (
    <button type="button" className={classNames('code-btn', copied && 'done')} onClick={() => copy(code)}>
      <IconSwap on={copied} a={<CopyIcon />} b={<CheckIcon />} />
      {translate(copied ? '已复制' : '复制')}
    </button>
  )
}

/** Coloured code. Its finished pieces are left alone while the end still grows. */
export function PaintedCode({ code, lang, growing = false }: Omit<CodeBlockProps, 'id' | 'enter'>) {
  useLateLibrary(highlighter)
  const painter = useRef<CodePainter>(null)
  painter.current ??= new CodePainter()
  return (
    <code className="hljs">
      {painter.current.paint(code, lang, growing).map((html, i) => (
        <CodePiece key={i} html={html} />
      ))}
    </code>
  )
}

const CodePiece = memo(function CodePiece({ html }: { html: string }) {
  const lines = html.replace(/\n$/, '').split('\n').length
  // biome-ignore lint/security/noDangerouslySetInnerHtml: escaped code in the highlighter's own tags
  return <span style={{ '--lines': lines }} dangerouslySetInnerHTML={{ __html: html }} />
})
