import type { UsageFeature } from '../../../shared/chat/usage'
import { toolFacts, toolFeatures } from '../../../shared/tools/tool-facts'

/** What the next request of a turn is booked for, after a step that called these tools. */
export function featureOfStep(tools: readonly string[], current: UsageFeature): UsageFeature {
  const features = tools.map(featureOf).filter(feature => feature !== null)
  if (features.length === 0) return current
  return toolFeatures.find(feature => features.includes(feature)) ?? 'other'
}

function featureOf(tool: string) {
  if (tool.startsWith('mcp__')) return 'mcp'
  const facts = toolFacts(tool)
  return facts ? facts.feature : 'other'
}
