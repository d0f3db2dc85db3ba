import { clamp } from '../../../shared/basics/values'
import type { ChatRequest } from '../../../shared/chat/chat'
import type { ReadingSizes } from '../turn'
import { defaultFoldBudget } from './folding'

export interface TurnLimits {
  /** Rounds with tools. After them the model has to answer. */
  steps: number
  /** Tokens of tool results above which older ones are folded. */
  foldAt: number
  /** Tokens after which the user is asked; 0: never. */
  budget: number
  /** What a model on this computer can read, in tokens; 0: not known, or no matter. */
  localWindow: number
  reading: ReadingSizes
}

interface Surroundings {
  /** In folders, on a website or on the computer, where every look, edit and click takes a round. */
  isWork: boolean
  /** The budget in the settings, for requests that bring none. */
  budget: number
  /** The model runs on this computer, or in Ollama wherever that is. */
  isLocal: boolean
  /** The context that Ollama was asked for. */
  ollamaContext?: number | undefined
}

const workSteps = 40
const plainSteps = 8
const smallWindow = 32_000

export function limitsOf(
  { power, research }: Pick<ChatRequest, 'power' | 'research'>,
  { isWork, budget, isLocal, ollamaContext }: Surroundings,
): TurnLimits {
  const localWindow = isLocal ? (ollamaContext ?? (power?.sure ? power.window : 0)) : 0
  const plain = Math.max(power?.steps ?? plainSteps, research ? workSteps : 0)
  return {
    steps: isWork ? (power?.workSteps ?? workSteps) : plain,
    foldAt: power?.foldAt || defaultFoldBudget,
    budget: Math.max(0, power ? power.budget : budget),
    localWindow,
    reading: readingSizes(power?.mode === 'full' || research === true, localWindow, power?.window || 128_000),
  }
}

/** A page part takes a fifth of the window at most. */
function readingSizes(thorough: boolean, localWindow: number, window: number): ReadingSizes {
  const isSmall = isSmallWindow(localWindow)
  const full = thorough && !isSmall
  const share = Math.round((isSmall ? localWindow : window) * 0.2)
  const pageChars = isSmall ? clamp(share, 2000, 14_000) : full ? clamp(share, 14_000, 40_000) : 14_000
  return { full, pageChars, resultChars: full ? 80_000 : 30_000 }
}

/** Too small for reading much. */
export function isSmallWindow(localWindow: number): boolean {
  return localWindow > 0 && localWindow < smallWindow
}
