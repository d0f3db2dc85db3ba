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

/** The program's table of contents: its areas in order, as each may rely on those before it, then the tool table. */
export function setUpAreas(program: Program): void {
  account.setup(program)
  const { registry, notes, watcher, agentTools, runAgent } = agents.setup(program)
  const { families: workflowTools, stopWorkflow } = workflows.setup(program, { registry, runAgent })
  workspace.setup(program)
  const pages = web.setup(program, new web.Nearby(registry))
  const models = local.setup(program)
  const openMemory = memory.setup(program, models)
  const tabs = browser.setup(program, pages.nearby)
  capture.setup(program)
  const desk = computer.setup(program)
  const schedules = schedule.setup(program)
  const servers = mcp.setup(program)
  updates.setup(program)
  const turnSkills = skills.setup(program, slides.offersSlides)
  const workshop = generation.setup(program)
  const drawing = slides.setup(program)
  const filming = studio.setup(program, speech.setup(program))

  const slidesHelp: workspace.SlidesHelp = {
    drawPdfPage: (...page) => slides.drawPdfPage(drawing.window, ...page),
    takePdfPages: (...pages) => slides.takePdfPages(drawing.window, ...pages),
    fillPdfForm: (...form) => slides.fillPdfForm(drawing.window, ...form),
    deckOf: slides.deckOf,
    printDeck: (turn, id) => slides.printDeck(drawing, turn, id),
  }

  /** In the order in which the model reads them. */
  const families = [
    web.webTools(program, pages, models),
    workspace.workspaceTools(program, registry, slidesHelp),
    workspace.chatFileTools(program, slidesHelp),
    workspace.calculationTools(program),
    chat.planTools,
    chat.moreTools,
    memory.memoryTools(openMemory),
    memory.lookBackTools(program),
    generation.generationTools(workshop),
    skills.skillTools(turnSkills),
    studio.studioTools(filming, slides.offersSlides),
    browser.browserTools(program, tabs, pages.nearby),
    desk.tools,
    slides.slidesTools(drawing, turn => turnSkills.lookSkill(turn)),
    slides.pdfTools(drawing),
    mcp.mcpTools(program, servers),
    workspace.monitorTools(program, registry),
    agentTools({ preloadSkills: (turn, names) => turnSkills.preloaded(turn, names), stopWorkflow }),
    ...workflowTools,
    schedule.scheduleTools(schedules),
  ]

  chat.setup(program, {
    families,
    watchers: [watcher, desk.watcher, schedules.watcher, { quiet: convId => tabs.endWork(convId) }],
    tasks: schedules.tasks,
    notes,
    local: models,
    generation: generation.directGeneration(workshop),
    keepPage: pages.keepPage,
    drawPdfPage: slidesHelp.drawPdfPage,
  })
}
