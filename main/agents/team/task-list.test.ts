/*
 * Checks the rules of the task list in memory, then the store that keeps one list per conversation
 * on disk. The rule tests start from the same four tasks and act as the lead or as Ann, since
 * several refusals depend on who asks. The store tests work on a folder of their own and look at
 * the files, or open a second store that has to read them again.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { folderOf } from '../agents.fixture'
import { TaskList, type TeamMember } from './task-list'
import { TeamTaskStore } from './team-task-store'

const members = ['Ann', 'Bo']
const lead: TeamMember = { name: 'lead', lead: true, members }
const ann: TeamMember = { name: 'Ann', lead: false, members }

/** #1 is Bo's; #3 waits for #2, which waits for #1; #4 is free. */
function listOfFour(): TaskList {
  const list = new TaskList()
  for (const subject of ['One', 'Two', 'Three', 'Four']) list.create({ subject, description: 'Do it' }, 'lead')
  // The lower-case name is stored as Bo, the spelling in members, and the refusals below quote it
  // that way.
  list.update('1', { owner: 'bo' }, lead)
  // Each link is written on both sides: #1 blocks 2, #2 is blocked by 1 and blocks 3, #3 is
  // blocked by 2.
  list.update('2', { addBlockedBy: '#1', addBlocks: [3] }, lead)
  return list
}

// In the case that puts #4 between #3 and #1, neither link alone closes a circle. Together they
// do: #4 would wait for #3, #2 and so #1, while #1 would wait for #4.
test.each([
  ['9', {}, lead, 'there is no task #9. The tasks: #1, #2, #3, #4.'],
  ['4', { status: 'done' }, lead, 'status is one of'],
  ['4', { owner: 'Cy' }, lead, '"Cy" isn\'t on the team. The team: lead, Ann, Bo.'],
  ['4', { owner: 'Bo' }, ann, 'you can only take a task yourself (owner: "Ann")'],
  ['1', { owner: 'Ann' }, ann, 'task #1 belongs to Bo. Pick'],
  ['1', { owner: null }, ann, 'only the lead can take it'],
  ['1', { status: 'completed' }, ann, 'task #1 belongs to Bo. Pick'],
  ['4', { addBlocks: ['4'] }, lead, "can't wait for itself"],
  ['1', { addBlockedBy: ['3'] }, lead, '#3 already waits (directly or not) for #1'],
  ['3', { addBlocks: ['1'] }, lead, '#3 already waits (directly or not) for #1'],
  ['4', { addBlockedBy: ['3'], addBlocks: ['1'] }, lead, 'that would be a circle'],
  ['4', { status: 'In Progress', addBlockedBy: [1, 2] }, ann, 'task #4 waits for #1, #2, not finished yet'],
])('changing #%s with %j is refused, and changes nothing', (id, changes, who, rule) => {
  const list = listOfFour()
  // An update changes the task objects in place, so without a copy the list would be compared with
  // itself.
  const before = structuredClone(list.tasks)
  // The valid new subject goes along in each case, so anything applied before the failing check
  // would show.
  expect(() => list.update(id, { subject: 'Renamed', ...changes }, who)).toThrow(rule)
  expect(list.tasks).toEqual(before)
})

test('starting takes a task, finishing or deleting one frees those that waited', () => {
  const list = listOfFour()
  const started = list.update('4', { status: 'in-progress', metadata: { a: 1, b: null } }, ann)
  expect(started).toEqual({ task: expect.objectContaining({ owner: 'Ann', metadata: { a: 1 } }), freed: [] })
  expect(list.update('4', { owner: 'bo', metadata: { a: null } }, lead).assigned).toBe('Bo')
  expect(list.get(' #4 ')).not.toHaveProperty('metadata')
  expect(list.update('1', { status: 'completed' }, lead).freed).toMatchObject([{ id: '2' }])
  // Deleting takes the id 2 out of both neighbours, which leaves #3 with nothing to wait for.
  list.update('2', { status: 'deleted' }, ann)
  expect([list.free, list.get(1)?.blocks]).toMatchObject([[{ id: '3', blockedBy: [] }], []])
})

test('tasks go with the answer that planned them, and nothing waits for them', () => {
  const store = new TeamTaskStore(
    folderOf(),
    () => {},
    () => false,
  )
  for (const at of ['gone', 'stays']) store.create('chat', { subject: at, description: 'Do it' }, 'lead', at)
  store.change('chat', list => list.update('2', { addBlockedBy: ['1'] }, lead))
  store.forget('chat', ['gone'])
  expect(store.of('chat').free).toMatchObject([{ subject: 'stays', blockedBy: [] }])
})

test('a list outlives the program, also a damaged one, gives no id twice, and leaves no folder when empty', () => {
  // Only the first record is kept, as an id has to be a string. With no stored next, counting goes
  // on from 7 + 1, so the new task becomes 8.
  const stored = { tasks: [{ id: '7', subject: 'Bare' }, { id: 8, subject: 'No id' }, null] }
  const dataDir = folderOf({ 'teams/chat1/tasks.json': JSON.stringify(stored), 'settings.json': '{}' })
  const open = () =>
    new TeamTaskStore(
      dataDir,
      () => {},
      () => false,
    )
  const first = open()
  first.change('chat1', list => list.create({ subject: 'New' }, 'lead'))

  const second = open()
  expect(second.of('chat1').free.map(({ id }) => id)).toEqual(['7', '8'])
  for (const id of ['7', '8']) second.change('chat1', list => list.update(id, { status: 'deleted' }, lead))
  // Under teams, this id would lead back to the data folder itself; settings.json must survive it.
  second.drop('..')
  expect(['teams/chat1', 'settings.json'].map(path => existsSync(join(dataDir, path)))).toEqual([false, true])
})

test('a task with a status of a later version stays in the file, and none is added that the disk refuses', () => {
  const later = { id: '4', subject: 'Later', status: 'paused' }
  // A plain file stands where chat2 needs its folder, so saving there fails.
  const dataDir = folderOf({ 'teams/chat1/tasks.json': JSON.stringify({ tasks: [later] }), 'teams/chat2': 'no folder' })
  const store = new TeamTaskStore(
    dataDir,
    () => {},
    () => false,
  )
  expect(store.any('chat1')).toBe(false)
  // The unknown task is hidden from the list, yet its id 4 still counts, so the next one is 5.
  expect(store.create('chat1', { subject: 'New' }, 'lead').id).toBe('5')
  const { tasks } = JSON.parse(readFileSync(join(dataDir, 'teams/chat1/tasks.json'), 'utf8'))
  expect(tasks).toEqual([expect.objectContaining({ id: '5' }), later])

  expect(() => store.create('chat2', { subject: 'New' }, 'lead')).toThrow("can't be saved now")
  expect(store.any('chat2')).toBe(false)
})
