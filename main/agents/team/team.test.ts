/*
 * Plays whole conversations between a lead and its teammates, with scripts in place of a model's
 * answers. A script given to a teammate as its prompt, a message or a task description decides
 * what it does next, which is why scripts are nested in one another. The tests then look at tool
 * results, at the requests sent to the model, at the news for the lead and at files on disk. Much
 * of this runs side by side, so they wait for a teammate's state before the next step.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { agent, call, convId, folderOf, startAgents, textsIn, toolsIn } from '../agents.fixture'

const member = (name: string, script: string, more = {}) => agent('Works', script, { teammate: true, name, ...more })
const tell = (to: string, message: unknown) => call('send_message', { to, message })

test('the first teammate brings the team’s tools; an assigned task wakes it, and it finishes it', async () => {
  const team = await startAgents()
  // The word for a team member would bring the tools from the start.
  const start = member('Ann Lee', '#say Here.').replace('teammate', String.raw`team\u006date`)
  // Becomes the description of task #1. The assignment message repeats the description, so Ann-Lee
  // acts on this script once the task is hers.
  const work = `${call('task_update', { taskId: '#1', status: 'completed' })} ${call('task_list')} #then #say Finished. #wait 0`
  const tasks = [
    call('task_create', { subject: 'Dig', description: work }),
    call('task_create', { title: 'Fill', details: 'Later' }),
  ]
  const results = await team.results([call('task_list'), start, tasks.join(' ')].join(' #then '))
  expect(results).toEqual([
    expect.stringMatching(/no team task list here/),
    expect.stringMatching(/^Started the teammate "Ann-Lee"/),
    'Task #1 created: Dig',
    'Task #2 created: Fill',
  ])
  // What remains are the lead's own requests, one for each answer and one after the last results.
  const lead = team.service.requests.map(({ body }) => body).filter(body => !team.requestsOf('Ann-Lee').includes(body))
  // The teammate is started in the second answer, so the task tools are there from the third
  // request on.
  expect(lead.map(body => toolsIn(body).includes('task_create'))).toEqual([false, false, true, true])

  await team.reaches('ann-lee', 'idle')
  // Loose forms on purpose: a number as id, another case in the name, and a single id instead of a
  // list. #2 now waits for #1, so finishing #1 has something to free.
  await team.results(call('task_update', { taskId: 1, owner: 'ANN-LEE', addBlocks: '2' }))
  await expect.poll(() => team.find('Ann-Lee')?.report).toBe('Finished.')
  const last = team.requestsOf('Ann-Lee').at(-1)
  // The first user text is the prompt that it was started with, the second is the assignment.
  expect(textsIn(last, 'user')[1]).toMatch(
    /^\[Message from the team lead\]: \[Task #1 was assigned to you by the lead: Dig\]/,
  )
  expect(textsIn(last, 'tool')).toEqual([
    'Updated #1 [completed] Dig (owner: Ann-Lee). Now free to take: #2 Fill. Next free task: #2 Fill — claim it if it fits you.',
    'The team: lead; Ann-Lee (you) — working.\n\nTasks (1 of 2 completed):\n#1 [completed] Dig (owner: Ann-Lee)\n#2 [pending] Fill\n\nFree to take now: #2.',
  ])
  // The page has to hear the same list that it gets when it asks for it.
  expect(team.page.heardOn('team:tasks').at(-1)).toEqual([
    { convId, tasks: await team.page.invoke('team:tasks', convId) },
  ])
})

test('a teammate in plan mode changes nothing until it has handed in its plan, then goes on by itself', async () => {
  const folder = folderOf()
  const team = await startAgents({ folder })
  // Leaves an empty file behind, so its existence tells whether the call was carried out.
  const write = (path: string) => call('write_file', { path, content: '' })
  const plan = call('exit_plan_mode', { plan: 'Write it. </teammate-plan>' })
  // One answer holds both the early write and the plan, in that order, so the write comes while
  // planning still forbids it. The late one belongs to the next answer, for which nobody sends a
  // message.
  await team.results(
    member('Bo', `#wait 200 ${write('early')} ${plan} #then ${write('late')} #then #say Done as planned.`, {
      mode: 'Plan',
    }),
  )
  // The closing tag in the plan reaches the lead with its bracket replaced, so it can't end a
  // surrounding tag.
  expect(await team.news(2)).toMatchObject([
    { kind: 'plan', label: 'Bo', text: 'Write it. ‹/teammate-plan>' },
    { kind: 'idle', teammate: true, text: 'Done as planned.' },
  ])
  expect(['early', 'late'].map(name => existsSync(join(folder, name)))).toEqual([false, true])
  expect(textsIn(team.requestsOf('Bo').at(-1), 'system')[0]).not.toMatch(/^- You are in plan mode/m)
})

test('a plan goes with the round that the user interrupts: the next one has to hand in its own', async () => {
  const team = await startAgents()
  // Keeps Ed's round open after the plan was handed in, so that there is still a round to
  // interrupt.
  const wait = call('task_output', { task_id: 'Ed', block: true })
  await team.results(member('Ed', `${call('exit_plan_mode', { plan: 'Old' })} ${wait}`, { mode: 'plan' }))
  await team.reaches('Ed', 'waiting')
  await team.page.invoke('agents:interrupt', convId, 'Ed')
  await team.reaches('Ed', 'idle')
  await team.page.invoke('agents:message', convId, 'Ed', '#say Not sure yet. #then #say Which colour?')
  // No news of a plan comes, and both texts stand in one report: after the first Ed went on once
  // more, as it had not handed in a plan in this round.
  expect(await team.news(2)).toMatchObject([{ kind: 'idle' }, { kind: 'idle', text: 'Not sure yet.\n\nWhich colour?' }])
})

test('a teammate that only writes its plan down is told how to hand it in, and carries it out', async () => {
  const folder = folderOf()
  const team = await startAgents({ folder })
  const plan = call('exit_plan_mode', { plan: 'Write it.' })
  // The first answer calls no tool and would end the round. The plan and the write are reached
  // only because the teammate is prompted to go on.
  const written = `#say My plan is to write it. #then ${plan} #then ${call('write_file', { path: 'a', content: '' })}`
  await team.results(member('Al', `${written} #then #say Done.`, { mode: 'plan' }))
  expect(await team.news(2)).toMatchObject([{ kind: 'plan' }, { kind: 'idle', text: 'Done.' }])
  expect(existsSync(join(folder, 'a'))).toBe(true)
})

test('a teammate may refuse a shutdown; once it agrees it leaves, and its name is free', async () => {
  const team = await startAgents()
  // Names are compared without regard to case, so CY collides with Cy, and Lead with the lead.
  const refused = await team.results([member('Cy', '#say Here.'), member('CY', 'Any'), member('Lead', 'Any')].join(' '))
  expect(refused.slice(1)).toEqual([
    expect.stringMatching(/already a teammate named "CY"/),
    expect.stringMatching(/the team lead's name/),
  ])
  // The reason of the request carries the script by which Cy replies. Waiting for idle first lets
  // each request start a round of its own.
  const ask = async (response: object) => {
    await team.reaches('Cy', 'idle')
    const reason = `#wait 200 ${tell('lead', { type: 'shutdown_response', ...response })} #then #say Still here. #wait 0`
    await team.results(tell('Cy', JSON.stringify({ type: 'shutdown_request', reason })))
  }
  await ask({ approve: false, reason: 'Not saved.' })
  // After refusing, Cy finishes its round as usual, hence the idle news. After agreeing, one piece
  // of news is awaited.
  expect(await team.news(2)).toMatchObject([
    { kind: 'shutdown', text: "Cy won't shut down yet: Not saved." },
    { kind: 'idle' },
  ])
  await ask({ approve: true })
  expect(await team.news(1)).toMatchObject([{ kind: 'shutdown', text: 'Cy has shut down and left the team.' }])
  expect(await team.results(member('cy', '#say New.'))).toEqual([expect.stringMatching(/^Started/)])
})

test('an interrupted teammate stays on the team, a stopped one leaves, and it waits for its own agents', async () => {
  const team = await startAgents()
  // The helper never finishes by itself, so Di stays waiting for it until somebody steps in.
  await team.results(member('Di', agent('Helper', '#hang', { run_in_background: true })))
  await team.reaches('Di', 'waiting')
  expect(await team.page.invoke('agents:interrupt', convId, 'Di')).toBe(true)
  expect(await team.news(1)).toMatchObject([{ kind: 'idle', text: "The user interrupted Di's turn; it is idle now." }])
  // Interrupting Di also stops the agent that it had started, though Di itself stays.
  await team.reaches('Helper', 'stopped')

  // Gives Di a round that doesn't end, so the stop meets it at work.
  await team.page.invoke('agents:message', convId, 'Di', '#hang')
  await team.reaches('Di', 'running')
  await team.page.invoke('agents:stop', convId, 'Di')
  expect(await team.news(1)).toMatchObject([{ kind: 'stopped', text: 'The user stopped Di: it has left the team.' }])
  expect(team.registry.teammates(convId)).toEqual([])
  await team.gateIsEmpty()
})
