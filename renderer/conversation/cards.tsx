import type { ComponentType } from 'react'
import type { ToolPart } from '../../shared/conversation'
import type { ToolCard } from '../content/steps/tool-card'
import { WebReadStep } from '../content/web/WebReadStep'
import { WebSearchStep } from '../content/web/WebSearchStep'
import { MediaBudgetNote, TokenBudgetNote } from './BudgetNotes'
import { CommandStep } from './commands/CommandStep'
import { DiagramCard } from './figures/DiagramCard'
import { PdfCard, pdfTools } from './figures/PdfCard'
import { FileChangeStep } from './files/FileChangeStep'
import { FileToolStep } from './files/FileToolStep'
import { fileTools } from './files/file-tools'
import { GenericToolCard } from './GenericToolCard'
import { LoadToolsStep } from './mcp/LoadToolsStep'
import { McpCallCard } from './mcp/McpCallCard'
import { SkillCard, skillTools } from './mcp/SkillCard'
import { PlanCard } from './PlanCard'
import { planHistory } from './plan'
import { BrowserStepCard } from './screen/BrowserStepCard'
import { ComputerStep } from './screen/ComputerStep'
import { computerTools } from './screen/computer-action'
import { SlidesCard } from './slides/SlidesCard'
import { StudioCard, studioTools } from './studio/StudioCard'
import { VerifyCard } from './VerifyCard'

/** Calls that this screen draws by itself. */
export const conversationCards: ToolCard[] = [
  row(['budget_check'], TokenBudgetNote),
  row(['media_check'], MediaBudgetNote),
  {
    tools: ['update_plan'],
    draw: (part, { variant, streaming }) => (
      <PlanCard
        key={part.id}
        part={part}
        live={streaming}
        research={variant.research === true}
        {...(planHistory(variant.parts).get(part.id) ?? { prev: null, latest: false })}
      />
    ),
  },
  row(['web_search'], WebSearchStep),
  { tools: ['fetch_url'], draw: part => <WebReadStep key={part.id} parts={[part]} /> },
  row(Object.keys(fileTools), FileToolStep),
  row(['write_file', 'edit_file'], FileChangeStep),
  row(['run_command', 'monitor'], CommandStep),
  row(({ name }) => name.startsWith('mcp__'), McpCallCard),
  row(['load_tools'], LoadToolsStep),
  row(skillTools, SkillCard),
  row(Object.keys(studioTools), StudioCard),
  row(['make_slides'], SlidesCard),
  row(pdfTools, PdfCard),
  row(['draw_figure'], DiagramCard),
  row(['browser'], BrowserStepCard),
  row(({ name, meta }) => computerTools.has(name) || meta?.kind === 'computer', ComputerStep),
  row(['verify'], VerifyCard),
]

/** For every tool without a card of its own. */
export const genericCard: ToolCard = row([], GenericToolCard)

/** Most cards need no more than their call. */
function row(tools: ToolCard['tools'], Card: ComponentType<{ part: ToolPart }>): ToolCard {
  return { tools, draw: part => <Card key={part.id} part={part} /> }
}
