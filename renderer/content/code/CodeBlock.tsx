import { memo, useMemo, useRef } from 'react'
import { translate } from '../../../shared/texts/translate'
import { classNames } from '../../kit/class-names'
import { CheckIcon, CopyIcon, ShowIcon } from '../../kit/icons'
import { useLateLibrary } from '../../kit/late-library'
import { IconSwap } from '../../kit/motion/IconSwap'
import { ScrollingText } from '../../kit/ScrollingText'
import { openArtifact } from '../../state'
import { detectArtifactKind, guessArtifactTitle, lineCount } from '../artifacts/artifact'
import { artifactRegistry } from '../artifacts/registry'
import { NearSlot } from '../NearSlot'
import { useCopyFlag } from '../texts/copy-text'
import { cutText } from '../texts/cut-text'
import { CodePainter, highlighter } from './highlight'
import { isLetter } from './is-letter'
import { codeLanguage, codeLanguageLabel } from './languages'
import './code.css'

interface CodeBlockProps {
  /** The id under which the code can be seen beside the chat, when it is a page or a picture. */
  id: string
  code: string
  lang: string
  /** The block appeared while its answer was being written. */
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
        <CopyCodeButton code={code} />
      </div>
      <ScrollingText className={isLetter(code, codeLanguage(lang)) ? 'letter' : undefined}>
        <PaintedCode code={code} lang={lang} growing={growing} />
      </ScrollingText>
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

function CopyCodeButton({ code }: { code: string }) {
  const [copied, copy] = useCopyFlag()
  return (
    <button type="button" className={classNames('code-btn', copied && 'done')} onClick={() => copy(code)}>
      <IconSwap on={copied} a={<CopyIcon />} b={<CheckIcon />} />
      {translate(copied ? '已复制' : '复制')}
    </button>
  )
}

type PaintedCodeProps = Omit<CodeBlockProps, 'id' | 'enter'>

/** More than this is not coloured and laid out within a second. */
const mostAtOnce = 200_000
const longestLine = 10_000

/** Coloured code of any length. */
export function PaintedCode({ code, lang, growing }: PaintedCodeProps) {
  const pieces = useMemo(() => cutText(code, longestLine), [code])
  const isCut = (i: number) => i < pieces.length - 1 && !pieces[i]?.endsWith('\n')
  if (code.length <= mostAtOnce && !pieces.some((_, i) => isCut(i))) {
    return <WholeCode code={code} lang={lang} growing={growing} />
  }
  // Each piece is coloured by itself when it comes near. Those of an endless line stay plain, and wrap.
  return pieces.map((piece, i) => {
    const wraps = isCut(i) || (i > 0 && isCut(i - 1))
    return (
      <NearSlot
        key={i}
        className={classNames('code-slot', wraps && 'wraps')}
        start={i === 0}
        guessHeight={() => (wraps ? Math.ceil(piece.length / 88) : lineCount(piece)) * 21}
      >
        <WholeCode code={piece} lang={wraps ? '' : lang} />
      </NearSlot>
    )
  })
}

/** Its finished pieces are left alone while the end still grows. */
const WholeCode = memo(function WholeCode({ code, lang, growing = false }: PaintedCodeProps) {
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
})

const CodePiece = memo(function CodePiece({ html }: { html: string }) {
  const lines = html.replace(/\n$/, '').split('\n').length
  // biome-ignore lint/security/noDangerouslySetInnerHtml: escaped code in the highlighter's own tags
  return <span style={{ '--lines': lines }} dangerouslySetInnerHTML={{ __html: html }} />
})
