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
  { tools: ['budget_check'], draw: part => <TokenBudgetNote key={part.id} part={part} /> },
  { tools: ['media_check'], draw: part => <MediaBudgetNote key={part.id} part={part} /> },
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
  { tools: ['web_search'], draw: part => <WebSearchStep key={part.id} part={part} /> },
  { tools: ['fetch_url'], draw: part => <WebReadStep key={part.id} parts={[part]} /> },
  { tools: Object.keys(fileTools), draw: part => <FileToolStep key={part.id} part={part} /> },
  { tools: ['write_file', 'edit_file'], draw: part => <FileChangeStep key={part.id} part={part} /> },
  { tools: ['run_command', 'monitor'], draw: part => <CommandStep key={part.id} part={part} /> },
  { tools: ({ name }) => name.startsWith('mcp__'), draw: part => <McpCallCard key={part.id} part={part} /> },
  { tools: ['load_tools'], draw: part => <LoadToolsStep key={part.id} part={part} /> },
  { tools: skillTools, draw: part => <SkillCard key={part.id} part={part} /> },
  { tools: Object.keys(studioTools), draw: part => <StudioCard key={part.id} part={part} /> },
  { tools: ['make_slides'], draw: part => <SlidesCard key={part.id} part={part} /> },
  { tools: pdfTools, draw: part => <PdfCard key={part.id} part={part} /> },
  { tools: ['draw_figure'], draw: part => <DiagramCard key={part.id} part={part} /> },
  { tools: ['browser'], draw: part => <BrowserStepCard key={part.id} part={part} /> },
  {
    tools: ({ name, meta }) => computerTools.has(name) || meta?.kind === 'computer',
    draw: part => <ComputerStep key={part.id} part={part} />,
  },
  { tools: ['verify'], draw: part => <VerifyCard key={part.id} part={part} /> },
]

/** For every tool without a card of its own. */
export const genericCard: ToolCard = {
  tools: [],
  draw: part => <GenericToolCard key={part.id} part={part} />,
}
