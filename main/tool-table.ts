/*
 * Puts together what every area contributes to a turn, as one object for the chat. Each family is
 * built here from the program and the opened areas it depends on, so areas needn't reach for each
 * other's state. Helpers needed by more than one family are made once and passed to each.
 */
import type { OpenAreas } from './areas'
import * as browser from './browser'
import * as chat from './chat'
import * as generation from './generation'
import * as mcp from './mcp'
import * as memory from './memory'
import * as schedule from './schedule'
import type { Program } from './shell'
import * as skills from './skills'
import * as slides from './slides'
import * as studio from './studio'
import * as web from './web'
import * as workflows from './workflows'
import * as workspace from './workspace'

/** What the areas bring to turns. */
export function forTurns(program: Program, areas: OpenAreas): chat.TurnAreas {
  const { team, flows, pages, models, openMemory, tabs, desk, schedules, servers, turnSkills } = areas
  const { workshop, drawing, filming } = areas
  // Joins the helpers tied to the drawing window with `deckOf`, so the workspace can deal with
  // slides through this object. Its `drawPdfPage` is also handed to the chat directly.
  const slidesHelp: workspace.SlidesHelp = { ...slides.windowHelp(drawing.window), deckOf: slides.deckOf }
  // One instance for both `workspaceTools` and `monitorTools`. If each made its own, neither would
  // see what the other has recorded in it.
  const written = new workspace.FilesOfChats(program)
  return {
    generation: generation.directGeneration(workshop),
    drawPdfPage: slidesHelp.drawPdfPage,
    /** In the order in which the model reads them. */
    families: [
      web.webTools(program, pages, models),
      workspace.workspaceTools(program, team.registry, slidesHelp, written),
      chat.planTools,
      chat.moreTools,
      memory.memoryTools(openMemory),
      memory.lookBackTools(program),
      generation.generationTools(workshop),
      skills.skillTools(program, turnSkills),
      studio.studioTools(filming, slides.offersSlides, pages.nearby),
      browser.browserTools(program, tabs, pages.nearby),
      desk.tools,
      slides.slidesTools(drawing, turn => turnSkills.lookSkill(turn)),
      slides.pdfTools(drawing),
      mcp.mcpTools(program, servers),
      workspace.monitorTools(program, team.registry, pages.nearby, written),
      team.agentTools({
        // Called through an arrow so that `preloaded` keeps `turnSkills` as its `this`.
        preloadSkills: (turn, names) => turnSkills.preloaded(turn, names),
        stopWorkflow: flows.stopWorkflow,
        readWorkflow: flows.readWorkflow,
      }),
      ...workflows.workflowTools(flows.services),
      schedule.scheduleTools(schedules),
    ],
  }
}
