import type { ReactNode } from 'react'
import { isLocalEndpoint } from '../../shared/models/endpoints'
import { isChatModel } from '../../shared/models/model-kinds'
import type { ModelChoice } from '../../shared/models/providers'
import { resolvePowerProfile } from '../../shared/settings/power'
import { translate } from '../../shared/texts/translate'
import { Collapse } from '../kit/motion/Collapse'
import { useLingerValue } from '../kit/motion/use-linger'
import { composerTextBus, currentPowerMode, hasWorkflows, isUltracodeOn, setPowerMode, useStore } from '../state'

interface WorkflowHintProps {
  /** The message asks for a workflow: by the word that means any, or by the command of a saved one. */
  asked: 'word' | 'command' | null
  choice: ModelChoice | undefined
}

/** Says what the word does, or what keeps workflows from running. */
export function WorkflowHint({ asked, choice }: WorkflowHintProps) {
  const always = useStore(state => isUltracodeOn(state) && hasWorkflows(state))
  const obstacle = useObstacle(choice)
  const hint = asked || always ? (obstacle ?? (asked === 'word' ? 'word' : null)) : null
  const shown = useLingerValue(hint)
  return (
    <Collapse open={hint !== null}>
      <p className="composer-hint">{shown && hints[shown]()}</p>
    </Collapse>
  )
}

type Hint = 'word' | Obstacle
type Obstacle = 'local' | 'power' | 'agents'

const hints: Record<Hint, () => ReactNode> = {
  word: () => (
    <>
      <b>ultracode</b>
      {translate('这个任务交给工作流：派出许多子智能体一起做')}
      <kbd>{translate('Alt+W 取消')}</kbd>
    </>
  ),
  local: () => translate('本机的模型不能运行工作流'),
  agents: () => translate('现在的档位不派子智能体，工作流跑不了'),
  power: () => (
    <>
      {hints.agents()}
      <button
        type="button"
        className="link-button"
        onClick={() => {
          setPowerMode('full')
          composerTextBus.emit() // the button goes, and the writing goes on
        }}
      >
        {translate('这个对话用全力档')}
      </button>
    </>
  ),
}

/** Workflows consist of sub-agents. "power": full power would have some. */
function useObstacle(choice: ModelChoice | undefined): Obstacle | null {
  const settings = useStore(state => state.settings)
  const mode = useStore(currentPowerMode) ?? undefined
  if (!settings || !choice || !isChatModel(choice.model)) return null
  const { provider, model } = choice
  if (isLocalEndpoint(provider.baseURL, provider.preset)) return 'local'
  const agentsIn = (own: typeof mode) => resolvePowerProfile(settings, own, provider, model).agents
  if (agentsIn(mode) > 0) return null
  return agentsIn('full') > 0 ? 'power' : 'agents'
}
