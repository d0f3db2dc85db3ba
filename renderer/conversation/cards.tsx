import type { ComponentType } from 'react'
import type { ToolPart } from '../../shared/conversation'
import type { ToolCard } from '../content/steps/tool-card'
import { WebReadStep } from '../content/web/WebReadStep'
import { WebSearchStep } from '../content/web/WebSearchStep'
import { onFirstUse } from '../kit/on-first-use'
import { MediaBudgetNote, TokenBudgetNote } from './BudgetNotes'
import { CommandStep } from './commands/CommandStep'
import { FileChangeStep } from './files/FileChangeStep'
import { FileToolStep } from './files/FileToolStep'
import { fileTools } from './files/file-tools'
import { GenericToolCard } from './GenericToolCard'
import { PlanCard } from './PlanCard'
import { planHistory } from './plan'
import { computerTools } from './screen/computer-action'
import { VerifyCard } from './VerifyCard'

// What only some chats need comes with its first call.
const McpCallCard = onFirstUse(() => import('./mcp/McpCallCard'), 'McpCallCard')
const LoadToolsStep = onFirstUse(() => import('./mcp/LoadToolsStep'), 'LoadToolsStep')
const SkillCard = onFirstUse(() => import('./mcp/SkillCard'), 'SkillCard')
const StudioCard = onFirstUse(() => import('./studio/StudioCard'), 'StudioCard')
const SlidesCard = onFirstUse(() => import('./slides/SlidesCard'), 'SlidesCard')
const PdfCard = onFirstUse(() => import('./figures/PdfCard'), 'PdfCard')
const DiagramCard = onFirstUse(() => import('./figures/DiagramCard'), 'DiagramCard')
const BrowserStepCard = onFirstUse(() => import('./screen/BrowserStepCard'), 'BrowserStepCard')
const ComputerStep = onFirstUse(() => import('./screen/ComputerStep'), 'ComputerStep')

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
  row(['use_skill', 'read_skill_file', 'save_skill'], SkillCard),
  row(['edit_video', 'make_subtitles', 'render_animation'], StudioCard),
  row(['make_slides'], SlidesCard),
  row(['pdf_figures', 'pdf_page'], PdfCard),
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
