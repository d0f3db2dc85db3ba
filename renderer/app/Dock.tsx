import { useLayoutEffect, useRef } from 'react'
import type { Project } from '../../shared/project'
import { translate } from '../../shared/texts/translate'
import { Composer } from '../composer'
import { classNames } from '../kit/class-names'
import { animateUnlessReduced, easeOutDrawer } from '../kit/motion/motion'
import { ProjectConversations } from '../projects'
import { useStore } from '../state'
import { Suggestions } from './Suggestions'
import './Dock.css'

/** The message box, and what stands under it. */
export function Dock({ empty, project }: { empty: boolean; project?: Project }) {
  const dock = useRef<HTMLDivElement>(null)
  useMoveBetweenPlaces(dock, empty)
  const ideas = project ? <ProjectConversations project={project} /> : <Suggestions />
  return (
    <div ref={dock} className={classNames('dock', empty && 'dock-empty')}>
      <Composer empty={empty} />
      {empty ? ideas : <DockHint />}
    </div>
  )
}

function DockHint() {
  const compacting = useStore(({ currentId, compacting }) => currentId !== null && currentId in compacting)
  return (
    <p className={classNames('dock-hint', compacting && 'compacting')}>
      {translate(
        compacting
          ? '正在把较早的对话整理成摘要，之后每次发送会更省 token…'
          : 'AI 生成的内容可能不准确，请核实重要信息',
      )}
    </p>
  )
}

/** With the first message the box glides from the middle of the window to its foot. */
function useMoveBetweenPlaces(dock: { current: HTMLElement | null }, empty: boolean): void {
  const shown = useRef(empty)
  // Measured before the page changes: typing has moved the box since it was drawn last.
  const before = shown.current === empty ? undefined : dock.current?.getBoundingClientRect().top
  useLayoutEffect(() => {
    if (shown.current === empty) return
    shown.current = empty
    const moved = (before ?? 0) - (dock.current?.getBoundingClientRect().top ?? 0)
    if (Math.abs(moved) <= 4) return
    animateUnlessReduced(dock.current, [{ transform: `translateY(${moved}px)` }, {}], {
      duration: 640,
      easing: easeOutDrawer,
    })
  }, [dock, empty, before])
}
