import type { Conversation, ToolPart } from '../../shared/conversation'
import type { LoadToolsMeta, McpToolMeta, SkillToolMeta } from '../../shared/tool-cards'
import { answer, chat, picture, type Say, screen, sent, text, tool } from './record'

function mcp(args: object, meta: Partial<McpToolMeta>, more: Partial<ToolPart> = {}): ToolPart {
  const full: McpToolMeta = { kind: 'mcp', serverId: 'a', server: 'GitHub', tool: 'search_issues', ...meta }
  return tool(`mcp__github__${full.tool}`, args, { meta: full, ...more })
}

function skill(name: string, args: object, meta: Partial<SkillToolMeta>, more: Partial<ToolPart> = {}): ToolPart {
  const full: SkillToolMeta = { kind: 'skill', op: 'use', name: 'weekly-report', ...meta }
  return tool(name, args, { meta: full, ...more })
}

/** Calls of tools from the user's servers, and of skills. */
export function toolsChat(say: Say): Conversation {
  const loaded: LoadToolsMeta = {
    kind: 'tools',
    loaded: [
      { server: 'GitHub', tool: 'search_issues', title: say('搜索议题', 'Search issues') },
      { server: 'Postgres', tool: 'query' },
    ],
    missing: ['nothing'],
  }
  const issues = say('#41 协方差不对称\n#52 运行太慢\n', '#41 Covariance is not symmetric\n#52 Too slow\n')
  const title = say('搜索议题', 'Search issues')
  const query = { query: 'is:open label:bug kalman', limit: 20, filters: { state: 'open', author: null } }
  return chat('tools', say('外部工具和技能', 'Tools of servers, and skills'), [
    sent(say('看看还有哪些问题', 'Which issues are open?')),
    answer([
      tool('load_tools', { names: ['mcp__github__search_issues'] }, { meta: loaded }),
      tool(
        'load_tools',
        { names: ['mcp__github__nothing'] },
        { status: 'error', meta: { kind: 'tools', missing: ['nothing'] } },
      ),
      mcp(query, { title, text: issues.repeat(12) }),
      mcp({ url: 'https://example.org' }, { tool: 'screenshot', images: [screen(), picture('#e8b45c', '#7a3b5b')] }),
      mcp(query, { title, text: 'HTTP 403', isError: true }, { status: 'error' }),
      mcp(query, { title }, { status: 'denied' }),
      skill('use_skill', {}, {}),
      skill('read_skill_file', { path: './templates/letter.md' }, { op: 'read' }),
      skill('save_skill', {}, { op: 'save', created: false }),
      skill('use_skill', {}, { error: say('没有这个技能', 'There is no such skill') }, { status: 'error' }),
    ]),
    sent(say('继续', 'Go on')),
    answer(
      [
        text(say('再查一次。', 'Once more.')),
        mcp(query, { title, progress: say('正在读第 3 页，共 12 页', 'Reading page 3 of 12') }, { status: 'running' }),
        mcp(
          query,
          { title },
          {
            status: 'waiting',
            approval: {
              risk: 'mcp',
              title: say('运行「搜索议题」', 'Run “Search issues”'),
              server: 'GitHub',
              detail: JSON.stringify(query, null, 1),
            },
          },
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}
