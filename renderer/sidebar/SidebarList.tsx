/*
 * Groups all conversations by project and date and draws them as one list that is walked by keys.
 * The grouping is worked out from the store and the current day, and projects get their share by
 * id. Which projects are open is kept in local storage. When the grouping changes, rows glide to
 * their new places; scrolling within a list only has the places measured again later.
 */
import { type RefObject, useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { jsonIn, listOf } from '../../shared/basics/values'
import { translate } from '../../shared/texts/translate'
import { useClock } from '../content/texts/clock'
import { startOfDay } from '../content/texts/time-labels'
import { IconButton } from '../kit/IconButton'
import { AddIcon, NewProjectIcon } from '../kit/icons'
import { createFlipAnimator } from '../kit/motion/flip'
import { GlideHighlight } from '../kit/motion/GlideHighlight'
import { currentConversation, openProjectEditor, useStore } from '../state'
import { ConversationList } from './ConversationList'
import { groupConversations, type ListRow } from './group-conversations'
import { ProjectGroup } from './ProjectGroup'
import { useRowKeys } from './row-keys'
import './SidebarList.css'

/** All conversations: by project, then by date. */
export function SidebarList() {
  const convs = useStore(state => state.convs)
  const projects = useStore(state => state.settings?.projects)
  // The clock ticks on, but the start of the day stays the same number until midnight. The
  // grouping below is therefore not redone at each tick, yet the date headings still move on with
  // a new day.
  const today = startOfDay(useClock(true, 60_000))
  // The memo also keeps `rows` the same array between drawings. `useMovingRows` takes a new array
  // as a sign that rows moved.
  const { inProjects, rows } = useMemo(() => groupConversations(convs, projects ?? [], today), [convs, projects, today])
  const { open, toggle } = useOpenProjects()
  const list = useRef<HTMLElement>(null)
  const onScrolled = useMovingRows(list, rows)

  return (
    <nav ref={list} className="sb-list" aria-label={translate('对话@@count')} {...useRowKeys()}>
      <div>
        <h3 className="sb-heading">
          {translate('项目')}
          <IconButton size="sm" tip={translate('新建项目')} onClick={() => openProjectEditor()}>
            <AddIcon />
          </IconButton>
        </h3>
        {projects?.map(project => (
          <ProjectGroup
            key={project.id}
            project={project}
            chats={inProjects.get(project.id) ?? []}
            open={open.includes(project.id)}
            onToggle={shown => toggle(project.id, shown)}
            onScrolled={onScrolled}
          />
        ))}
        {projects?.length === 0 && (
          <button type="button" className="sb-first-project" data-row tabIndex={-1} onClick={() => openProjectEditor()}>
            <NewProjectIcon />
            <span className="ell">{translate('新建项目，绑定一个文件夹')}</span>
          </button>
        )}
        {rows.length > 0 ? (
          <ConversationList rows={rows} onScrolled={onScrolled} />
        ) : (
          <p className="sb-empty">
            <b>{translate(convs.length > 0 ? '其他对话都在项目里' : '还没有对话')}</b>
            {translate('开始的对话会显示在这里')}
          </p>
        )}
      </div>
      <GlideHighlight item=".conv, .proj, .sb-first-project" />
    </nav>
  )
}

/** Rows glide to their new places whenever the list is another one. To be told when others were scrolled into it. */
function useMovingRows(list: RefObject<HTMLElement | null>, rows: readonly ListRow[]): () => void {
  // React calls the function once, so one animator serves the component for as long as it is
  // mounted.
  const [animate] = useState(createFlipAnimator)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: rows move when the list is another one
  useLayoutEffect(() => animate(list.current), [rows, animate])
  // Each call drops the timer of the one before, so the measuring runs once, 200 ms after the last
  // call: calls at 0, 100 and 250 ms lead to a single run at 450 ms. `useCallback` keeps the
  // function the same for the lists it is passed to.
  return useCallback(() => {
    clearTimeout(timer.current)
    timer.current = setTimeout(() => animate(list.current, 'still'), 200) // measuring costs too much while it scrolls
  }, [list, animate])
}

/**
 * Changing this key would make the program forget which projects were open.
 */
const storageKey = 'zivel.projects.open'

/** Ids of the projects whose conversations are shown. Remembered; the project of the open conversation joins them. */
function useOpenProjects() {
  const [open, setOpen] = useState(readOpenProjects)
  const current = useStore(state => currentConversation(state)?.projectId)

  // Takes the wanted state and returns early if it already holds, so an id never gets in twice
  // through here. With ["a"] open, showing "b" gives ["a", "b"], and hiding "a" then gives ["b"].
  // State and storage are written together, also when a project opens by itself.
  const toggle = (id: string, shown: boolean) => {
    if (open.includes(id) === shown) return
    const next = shown ? [...open, id] : open.filter(other => other !== id)
    setOpen(next)
    localStorage.setItem(storageKey, JSON.stringify(next))
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only on arrival: the user may close it again
  useEffect(() => {
    // Runs when the project of the open conversation changes. Going to another chat of the same
    // project leaves a folded project folded, and a chat without a project opens nothing.
    if (current) toggle(current, true)
  }, [current])
  return { open, toggle }
}

/**
 * Stored data may have any shape, so entries that are not strings are dropped. `getItem` gives
 * null when nothing was stored yet.
 */
function readOpenProjects(): string[] {
  return listOf(jsonIn(localStorage.getItem(storageKey) ?? '')).filter(id => typeof id === 'string')
}
