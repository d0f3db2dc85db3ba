import type { McpServerState } from '../mcp'
import { ask, tell } from './row'

export const mcpRequests = {
  mcpStates: ask<[], McpServerState[]>('mcp:states', []),
  mcpRestart: ask('mcp:restart'),
  mcpImports: ask('mcp:imports', []),
  mcpRuntimes: ask('mcp:runtimes', null),
  skills: ask('skills:list', []),
  readSkill: ask('skills:read', null),
  saveSkill: ask('skills:save'),
  deleteSkill: ask('skills:delete'),
  importSkills: ask('skills:import'),
  revealSkill: ask('skills:reveal'),
}

export const mcpNews = {
  onMcpState: tell<McpServerState[]>('mcp:state'),
}
