import { plainCard, type ToolCard } from '../content/steps/tool-card'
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
  plainCard(['budget_check'], TokenBudgetNote),
  plainCard(['media_check'], MediaBudgetNote),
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
  plainCard(['web_search'], WebSearchStep),
  { tools: ['fetch_url'], draw: part => <WebReadStep key={part.id} parts={[part]} /> },
  plainCard(Object.keys(fileTools), FileToolStep),
  plainCard(['write_file', 'edit_file'], FileChangeStep),
  plainCard(['run_command', 'monitor'], CommandStep),
  plainCard(({ name }) => name.startsWith('mcp__'), McpCallCard),
  plainCard(['load_tools'], LoadToolsStep),
  plainCard(['use_skill', 'read_skill_file', 'save_skill'], SkillCard),
  plainCard(['edit_video', 'make_subtitles', 'render_animation'], StudioCard),
  plainCard(['make_slides'], SlidesCard),
  plainCard(['pdf_figures', 'pdf_page'], PdfCard),
  plainCard(['draw_figure'], DiagramCard),
  plainCard(['browser'], BrowserStepCard),
  plainCard(({ name, meta }) => computerTools.has(name) || meta?.kind === 'computer', ComputerStep),
  plainCard(['verify'], VerifyCard),
]

/** For every tool without a card of its own. */
export const genericCard: ToolCard = plainCard([], GenericToolCard)
