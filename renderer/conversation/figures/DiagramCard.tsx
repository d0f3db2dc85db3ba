/*
 * Shows a call that drew a figure as a step and, once the result has a source, adds a preview with
 * its facts and buttons. What came back with the result goes before what the call asked for, which
 * still serves while no result is there. The language settled from both picks the argument that
 * holds the code, and this is what the copy button gets.
 */
import { memo } from 'react'
import { lookUp } from '../../../shared/basics/look-up'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { DrawToolMeta } from '../../../shared/tools/tool-cards'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { useCopyFlag } from '../../content/texts/copy-text'
import { Button } from '../../kit/Button'
import { CheckIcon, CopyIcon, DiagramIcon } from '../../kit/icons'
import { IconSwap } from '../../kit/motion/IconSwap'
import { ResultStep } from '../results/ResultStep'
import { FigurePreview, sizeText } from './FigurePreview'

const kinds = { svg: 'SVG', mermaid: 'Mermaid', html: 'HTML' }
/**
 * The order decides when several arguments are filled and the result names no language: svg goes
 * before mermaid, and mermaid before html.
 */
const languages = ['svg', 'mermaid', 'html'] as const

const drawing = { done: '绘制示意图', doing: '正在绘制示意图' }
/** Before it changes a figure, the model may look at its code. */
const reading = { ...drawing, done: '读取示意图的代码' }

/** A figure that the model drew in code. */
export const DiagramCard = memo(function DiagramCard({ part }: { part: ToolPart }) {
  const meta = toolMeta<DrawToolMeta>(part, 'draw')
  // The later spread wins. A call such as { from: 'i1', edits: [] } holds no code itself; the
  // arguments in the result then supply it.
  const args = { ...parseToolArgs(part.args), ...meta?.args }
  // An argument of mere spaces does not count. If none is filled, the language stays undefined,
  // the code is empty and the copy button is left out.
  const lang = meta?.lang ?? languages.find(name => textArg(args, name).trim() !== '')
  const code = lang ? textArg(args, lang) : ''
  return (
    <ResultStep
      part={part}
      className="draw"
      icon={<DiagramIcon />}
      words={part.status === 'done' && !meta?.src ? reading : drawing}
      id={part.status === 'done' ? meta?.id : undefined}
      detail={textArg(args, 'name').trim().slice(0, 40)}
    >
      {meta?.src && (
        <FigurePreview
          src={meta.src}
          w={meta.w}
          h={meta.h}
          usualRatio={16 / 9}
          name={meta.name}
          facts={[translate('示意图'), lang && lookUp(kinds, lang), sizeText(meta)]}
          saveTip={translate('另存为 PNG')}
          clear={meta.clear}
        >
          {code && <CopyCodeButton code={code} />}
        </FigurePreview>
      )}
    </ResultStep>
  )
})

/**
 * A component of its own, so that a change of the copied flag redraws the button and not the whole
 * card.
 */
function CopyCodeButton({ code }: { code: string }) {
  const [copied, copy] = useCopyFlag()
  return (
    <Button
      variant="ghost"
      size="sm"
      data-tip={translate('复制画这张图的代码（可以拿去改）')}
      onClick={() => copy(code)}
    >
      <IconSwap on={copied} a={<CopyIcon />} b={<CheckIcon />} />
      {translate('代码')}
    </Button>
  )
}
