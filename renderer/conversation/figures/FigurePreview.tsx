import type { ReactNode } from 'react'
import { PictureButton } from '../../content/media/PictureButton'
import { classNames } from '../../kit/class-names'
import { ResultBar } from '../results/ResultBar'
import './figures.css'

interface FigurePreviewProps {
  src: string
  w?: number
  h?: number
  /** Width by height, for when the size is not known. */
  usualRatio: number
  name?: string
  facts: (string | undefined)[]
  saveTip?: string
  /** The ground is transparent. */
  clear?: boolean
  /** More that can be done with it. */
  children?: ReactNode
}

/** A picture that a tool has drawn or cut out. */
export function FigurePreview({ src, w, h, usualRatio, name, facts, saveTip, clear, children }: FigurePreviewProps) {
  return (
    <div className="result" style={{ '--ratio': w && h ? w / h : usualRatio }}>
      <PictureButton src={src} className={classNames('result-stage figure-stage', clear && 'clear')} />
      <ResultBar facts={facts} src={src} name={name} saveTip={saveTip}>
        {children}
      </ResultBar>
    </div>
  )
}

/** "640×480" */
export function sizeText({ w, h }: { w?: number; h?: number }): string | undefined {
  return w && h ? `${w}×${h}` : undefined
}
