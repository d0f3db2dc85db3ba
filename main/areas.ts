/*
 * Starts the parts of the program in a fixed order and hands the results of some to others. What a
 * setup returns goes straight into a later one, as team does into workflows, web and schedule, or
 * into the object that openAreas gives back, or both. setUpAreas starts chat last, because its
 * watchers, tasks and notes are taken from areas that must exist by then.
 */
import * as account from './account'
import * as agents from './agents'
import * as browser from './browser'
import * as capture from './capture'
import * as chat from './chat'
import * as computer from './computer'
import * as generation from './generation'
import * as local from './local'
import * as mcp from './mcp'
import * as memory from './memory'
import * as schedule from './schedule'
import type { Program } from './shell'
import * as skills from './skills'
import * as slides from './slides'
import * as speech from './speech'
import * as studio from './studio'
import * as updates from './updates'
import * as web from './web'
import * as workflows from './workflows'
import * as workspace from './workspace'

export { runApplyMode } from './updates'

/**
 * Derived from the object that openAreas returns, so a key added or renamed there changes this
 * type as well.
 */
export type OpenAreas = ReturnType<typeof openAreas>

/** The program's table of contents: its areas in order, as each may rely on those before it. */
function openAreas(program: Program) {
  account.setup(program)
  const team = agents.setup(program)
  const flows = workflows.setup(program, team)
  workspace.setup(program)
  const pages = web.setup(program, new web.Nearby(team.registry, program.platform.net))
  const models = local.setup(program)
  const openMemory = memory.setup(program, models)
  const tabs = browser.setup(program, pages.nearby)
  capture.setup(program)
  const desk = computer.setup(program)
  const schedules = schedule.setup(program, team)
  const servers = mcp.setup(program)
  updates.setup(program)
  const turnSkills = skills.setup(program, slides.offersSlides)
  const workshop = generation.setup(program)
  const drawing = slides.setup(program)
  // The inner call runs first, so speech is set up before studio, which gets its result.
  const filming = studio.setup(program, speech.setup(program))
  return {
    ...{ team, flows, pages, models, openMemory, tabs, desk, schedules, servers, turnSkills, workshop, drawing },
    filming,
  }
}

/** What only turns need is read at the first one. */
export function setUpAreas(program: Program): void {
  const areas = openAreas(program)
  const { team, desk, schedules, tabs, models, pages } = areas
  chat.setup(program, {
    async forTurns() {
      program.checkpoints.noteHangs()
      // The module is loaded once and then reused, while noteHangs above and the module's forTurns
      // run anew with each call.
      return (await import('./tool-table')).forTurns(program, areas)
    },
    watchers: [team.watcher, desk.watcher, schedules.watcher, { quiet: convId => tabs.endWork(convId) }],
    tasks: schedules.tasks,
    notes: team.notes,
    local: models,
    keepPage: pages.keepPage,
  })
}
