/*
 * Exercises the project editor and the project page against the real store, with a fake bridge
 * standing in for the main process. The helpers fill the store with old projects, open the editor
 * and return its name field, and the tests then type, click and compare the stored projects.
 * Together they cover creating, retrying after a failed save, keeping unfinished input, editing in
 * place and folders closed to models.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Project, projectColors } from '../../shared/project'
import { type Settings, settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, openProjectEditor, setStoreState, updateSettings } from '../state'
import { ProjectEditorModal } from './ProjectEditor'
import { ProjectHome } from './ProjectHome'

/**
 * Read when the bridge is called, not when it is made, so a test can change the answer between two
 * clicks.
 */
let picked: string[]
let main: ReturnType<typeof fakeBridge>

beforeEach(() => {
  main = fakeBridge({
    pickFolders: () => picked,
    setSettings: () => true,
    // One folder alone has an instruction file, which lets a test tell found from not found.
    projectAgents: folder => (folder === '/home/ding/more' ? { file: `${folder}/AGENTS.md`, chars: 12 } : null),
  })
})
afterEach(cleanup)

const projects = () => (getStoreState().settings as Settings).projects

/**
 * Starts with the given number of old projects and opens the editor for one of them, or for a new
 * one when no id is given.
 */
function edit(count: number, id?: string) {
  const old = Array.from({ length: count }, (_, i): Project => {
    const empty = { color: '#000', folders: [], instructions: '', modelRef: null }
    return { id: `p${i}`, name: `Old ${i}`, createdAt: 5, ...empty }
  })
  // The store outlives a single test, so the projects are replaced and the editor is closed before
  // rendering.
  setStoreState(() => ({ settings: { ...settingsDefaults, projects: old }, projectEditor: null }))
  render(<ProjectEditorModal />)
  act(() => openProjectEditor(id))
  return screen.getByLabelText('名称') as HTMLInputElement
}

test('the first folder names a new project; its chat begins at once', async () => {
  const name = edit(9)
  expect(screen.getByText('创建项目').closest('button')?.disabled).toBe(true)
  // Enter goes round the disabled button, so this checks the guard inside save: there must still
  // be nine projects.
  fireEvent.keyDown(name, { key: 'Enter' })
  expect(projects()).toHaveLength(9)

  picked = ['/home/ding/thesis', 'C:\\data\\']
  fireEvent.click(screen.getByText('选择文件夹（可选）'))
  await waitFor(() => expect(name.value).toBe('thesis'))
  // Picks the first folder a second time. It must not be listed twice, and the name must stay as
  // it is.
  picked = ['/home/ding/thesis', '/home/ding/more']
  fireEvent.click(screen.getByText('再添加一个文件夹'))
  await screen.findByText('more')
  await screen.findByText('找到 AGENTS.md（12 字），每次对话都会读取')
  expect(name.value).toBe('thesis')

  // The first save fails. The form has to stay open so that the next Enter can try again.
  main.answers.setSettings = () => {
    throw new Error('The disk is full')
  }
  fireEvent.keyDown(name, { key: 'Enter' })
  await waitFor(() => expect(getStoreState().toasts).toMatchObject([{ text: 'The disk is full' }]))
  main.answers.setSettings = () => true
  fireEvent.keyDown(name, { key: 'Enter' })
  await waitFor(() => expect(getStoreState().projectEditor).toBe(null))
  // Ten and not eleven: the failed try must not leave a project of its own behind.
  expect(projects()).toHaveLength(10)
  const made = projects().at(-1)
  // Nine projects existed, so the colour index is 9 modulo the number of colours, which comes
  // round to 1.
  expect(made).toMatchObject({
    name: 'thesis',
    color: projectColors[1],
    folders: ['/home/ding/thesis', 'C:\\data\\', '/home/ding/more'],
    modelRef: null,
  })
  // No conversation exists yet, only a draft that already belongs to the new project.
  expect(getStoreState()).toMatchObject({ currentId: null, draftProject: made?.id })
})

async function reopen(id?: string) {
  // The closed form lingers for a moment. Without this wait the query below could find the old
  // field instead of the reopened one.
  await waitFor(() => expect(screen.queryByLabelText('名称')).toBe(null))
  act(() => openProjectEditor(id))
  return screen.getByLabelText('名称') as HTMLInputElement
}

test('what was typed outlives Escape, until it is cancelled', async () => {
  const name = edit(1)
  fireEvent.change(name, { target: { value: 'Half a name' } })
  fireEvent.keyDown(name, { key: 'Escape' })
  expect((await reopen()).value).toBe('Half a name')
  fireEvent.click(screen.getByText('取消'))
  expect((await reopen()).value).toBe('')
})

test('saving it later takes back nothing that was changed elsewhere meanwhile', async () => {
  const name = edit(1, 'p0')
  fireEvent.change(name, { target: { value: 'New' } })
  fireEvent.keyDown(name, { key: 'Escape' })
  // Changes the folders while the unfinished form holds only a new name. Saving must write the
  // name and leave these folders alone.
  act(() => updateSettings(now => ({ ...now, projects: projects().map(one => ({ ...one, folders: ['/moved'] })) })))
  fireEvent.keyDown(await reopen('p0'), { key: 'Enter' })
  await waitFor(() => expect(projects()).toMatchObject([{ name: 'New', folders: ['/moved'] }]))
})

test('an edited project keeps its place and its age, and the chat that begins in it gets the new folder', async () => {
  const name = edit(2, 'p0')
  // A chat that is being started in the project, with a folder of its own that must survive the
  // save.
  setStoreState(() => ({ currentId: null, draftProject: 'p0', draftFolders: ['/own'] }))
  expect(name.value).toBe('Old 0')
  // The spaces around the name are there to be trimmed by save.
  fireEvent.change(name, { target: { value: ' New ' } })
  picked = ['/home/ding/thesis']
  fireEvent.click(screen.getByText('选择文件夹（可选）'))
  await screen.findByText('thesis')
  fireEvent.click(screen.getByText('保存'))
  await waitFor(() => expect(projects().map(project => project.name)).toEqual(['New', 'Old 1']))
  expect(projects()[0]).toMatchObject({ id: 'p0', createdAt: 5 })
  expect(getStoreState().draftFolders).toEqual(['/own', '/home/ding/thesis'])
})

test('a project says which of its folders models may not use any more, and opens it to them again', async () => {
  const more = '/home/ding/more'
  // Replaces the folders that models may use, as the settings would.
  const allow = (folders: string[]) =>
    act(() =>
      setStoreState(() => ({
        settings: { ...settingsDefaults, workspace: { ...settingsDefaults.workspace, folders } },
      })),
    )
  allow([more])
  const facts = { id: 'p', name: 'Thesis', createdAt: 5, color: '#000', instructions: '', modelRef: null }
  render(<ProjectHome project={{ ...facts, folders: [more] }} />)
  await screen.findByText('已读取 AGENTS.md')
  allow([])
  expect(screen.queryByText('已读取 AGENTS.md')).toBeNull()
  fireEvent.click(screen.getByText('more（已取消授权）'))
  // The click asks first: the confirmation has to name the folder.
  await waitFor(() => expect(getStoreState().confirm).toMatchObject({ message: expect.stringContaining(more) }))
})
