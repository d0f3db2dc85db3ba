export { setup } from './setup'
export { skillTools } from './tools'
export type { TurnSkills } from './turn-skills'
