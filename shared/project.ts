import type { ModelRef } from './models/providers'

/** Groups conversations and gives them folders, instructions and a model. */
export interface Project {
  id: string
  name: string
  /** One of `projectColors`. */
  color: string
  folders: string[]
  instructions: string
  /** Null: new conversations start with the default model. */
  modelRef: ModelRef | null
  createdAt: number
}

export const projectColors = [
  '#c4633f',
  '#d9922e',
  '#3f8f5b',
  '#2f7fb8',
  '#6d5bd0',
  '#b8497a',
  '#5d6b7a',
  '#8a6b4a',
] as const
