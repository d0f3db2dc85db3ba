/*
 * Assigns the tool calls of an answer to the components that draw them. An entry picks its calls
 * by a list of tool names or by a test on the call itself, which can also look at its meta.
 * Components that need just the call go through plainCard; plans and made files have their own
 * draw, because their look depends on the other parts of the same variant. The generic card is
 * exported apart from the list and names no tools.
 */
import { memo } from 'react'
import { type MessagePart, type ToolPart, toolMeta } from '../../shared/chat/conversation'
import { translate } from '../../shared/texts/translate'
import type { FileToolMeta } from '../../shared/tools/tool-cards'
import { stepFailure } from '../content/steps/step-failure'
import { ToolStep } from '../content/steps/ToolStep'
import { plainCard, type ToolCard } from '../content/steps/tool-card'
import { WebReadStep } from '../content/web/WebReadStep'
import { WebSearchStep } from '../content/web/WebSearchStep'
import { ToolIcon } from '../kit/icons'
import { onFirstUse } from '../kit/on-first-use'
import { MediaBudgetNote, TokenBudgetNote } from './checks/BudgetNotes'
import { VerifyCard } from './checks/VerifyCard'
import { CommandStep } from './commands/CommandStep'
import { FileChangeStep } from './files/FileChangeStep'
import { FileToolStep } from './files/FileToolStep'
import { fileTools } from './files/file-tools'
import { PlanCard } from './plan/PlanCard'
import { planHistory } from './plan/plan'
import { computerTools } from './screen/computer-action'

// What only some chats need comes with its first call.
const McpCallCard = onFirstUse(() => import('./mcp/McpCallCard'), 'McpCallCard')
/**
 * The import stands inside a function because a bare import() would start loading as soon as this
 * module runs.
 */
const LoadToolsStep = onFirstUse(() => import('./mcp/LoadToolsStep'), 'LoadToolsStep')
const SkillCard = onFirstUse(() => import('./mcp/SkillCard'), 'SkillCard')
const StudioCard = onFirstUse(() => import('./studio/StudioCard'), 'StudioCard')
const SlidesCard = onFirstUse(() => import('./slides/SlidesCard'), 'SlidesCard')
const PdfCard = onFirstUse(() => import('./figures/PdfCard'), 'PdfCard')
const MadeFileCard = onFirstUse(() => import('./files/MadeFileCard'), 'MadeFileCard')
const DiagramCard = onFirstUse(() => import('./figures/DiagramCard'), 'DiagramCard')
const BrowserStepCard = onFirstUse(() => import('./screen/BrowserStepCard'), 'BrowserStepCard')
const ComputerStep = onFirstUse(() => import('./screen/ComputerStep'), 'ComputerStep')

/** Calls that this screen draws by itself. */
export const conversationCards: ToolCard[] = [
  plainCard(['budget_check'], TokenBudgetNote),
  plainCard(['media_check'], MediaBudgetNote),
  {
    tools: ['update_plan'],
    // The whole variant is needed here: planHistory looks through its parts and gives the entry
    // for this call by id. A call without an entry is drawn with no previous plan and not as the
    // latest. A missing research flag becomes false, and live follows the answer, not the status
    // of the call.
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
  plainCard(['load_tools', 'more_tools'], LoadToolsStep),
  plainCard(['use_skill', 'read_skill_file', 'save_skill'], SkillCard),
  plainCard(['edit_video', 'make_subtitles', 'render_animation'], StudioCard),
  plainCard(['make_slides'], SlidesCard),
  plainCard(['pdf_figures', 'pdf_page'], PdfCard),
  plainCard(['draw_figure'], DiagramCard),
  {
    tools: ['make_file'],
    // The card can't tell from its own part whether a newer file exists, so that is worked out
    // here from its siblings, anew with each draw.
    draw: (part, { variant: { parts } }) => <MadeFileCard key={part.id} part={part} isOlder={isOlder(part, parts)} />,
  },
  plainCard(['browser'], BrowserStepCard),
  plainCard(({ name, meta }) => computerTools.has(name) || meta?.kind === 'computer', ComputerStep),
  plainCard(['verify'], VerifyCard),
]

/** An answer may take some tries: whoever saves the file shall not get an early one. */
function isOlder(part: ToolPart, parts: MessagePart[]): boolean {
  // Gives undefined for parts that are no tool calls, so texts and thoughts between two tries are
  // passed over below.
  const madeBy = (call: MessagePart) => (call.type === 'tool' ? toolMeta<FileToolMeta>(call, 'file') : undefined)
  // indexOf compares by identity, so part must be the very object held in parts. For a copy it
  // would give -1, and the search would start at 0 and take in the call itself.
  const later = parts.slice(parts.indexOf(part) + 1).map(madeBy)
  // Only a later call with a src and the same name counts. If report.pdf is made twice, the first
  // is older once the second has its src; a second try without one leaves the first as it is, and
  // so does a file of another name.
  return later.some(made => made?.src && made.name === madeBy(part)?.name)
}

/**
 * Shows the tool's name as it came with the call, and as its body whatever stepFailure returns for
 * it.
 */
const GenericToolCard = memo(function GenericToolCard({ part }: { part: ToolPart }) {
  return (
    <ToolStep part={part} icon={<ToolIcon />} verb={translate('调用 {0}', part.name)}>
      {stepFailure(part)}
    </ToolStep>
  )
})

/** For every tool without a card of its own. */
export const genericCard: ToolCard = plainCard([], GenericToolCard)
