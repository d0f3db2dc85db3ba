export { planTools } from './plan-tool'
export { setup } from './setup'
export type { GuidanceTopic, ToolCard, ToolFamily, ToolOffer, ToolRun } from './tool-family'
export type { NestedTurn, OwnCard, ReadingSizes, Turn } from './turn'
