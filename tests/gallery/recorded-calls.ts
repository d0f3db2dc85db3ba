/*
 * Builds three sample conversations about tool calls: outside servers and skills, the built-in
 * browser, and the user's computer. Small helpers fill in the card data that a kind of call has in
 * common, and each call passes in just what differs. The exported builders take a say function
 * that picks one of two languages, so the same chat can be made in either. In each conversation
 * the running and waiting steps stand in the second answer, which is marked as streaming and has
 * its finish time set to undefined.
 */
import type { Conversation, ToolPart } from '../../shared/chat/conversation'
import type {
  BrowserToolMeta,
  ComputerMeta,
  LoadToolsMeta,
  McpToolMeta,
  SkillToolMeta,
} from '../../shared/tools/tool-cards'
import { answer, chat, picture, type Say, screen, sent, text, tool } from './record'

/**
 * The defaults come first and meta is spread over them, so a caller can replace any one field. The
 * fields in more are spread last: status and approval belong there, and a meta key in it would
 * replace the whole merged card.
 */
function mcp(args: object, meta: Partial<McpToolMeta>, more: Partial<ToolPart> = {}): ToolPart {
  const full: McpToolMeta = { kind: 'mcp', serverId: 'a', server: 'GitHub', tool: 'search_issues', ...meta }
  // The name is made from the merged card, not from the default, so tool name and card agree. With
  // tool: 'screenshot' the call is named mcp__github__screenshot. The github part is fixed text
  // and does not follow a changed server.
  return tool(`mcp__github__${full.tool}`, args, { meta: full, ...more })
}

/**
 * Takes the tool name by itself, because op in the card does not set it: use_skill goes with the
 * default op, while read_skill_file and save_skill must pass their own. The card has no default
 * argument here, so a plain call still passes an empty object.
 */
function skill(name: string, args: object, meta: Partial<SkillToolMeta>, more: Partial<ToolPart> = {}): ToolPart {
  const full: SkillToolMeta = { kind: 'skill', op: 'use', name: 'weekly-report', ...meta }
  return tool(name, args, { meta: full, ...more })
}

/** Calls of tools from the user's servers, and of skills. */
export function toolsChat(say: Say): Conversation {
  // Mixes the cases of one load: a tool with a title, a tool with nothing but its name, and a name
  // that was not found. The failed load further down has missing names and no loaded list at all.
  const loaded: LoadToolsMeta = {
    kind: 'tools',
    loaded: [
      { server: 'GitHub', tool: 'search_issues', title: say('搜索议题', 'Search issues') },
      { server: 'Postgres', tool: 'query' },
    ],
    missing: ['nothing'],
  }
  // Two lines that end in a line break, so that repeat(12) below gives 24 separate lines of output
  // instead of running one copy into the next.
  const issues = say('#41 协方差不对称\n#52 运行太慢\n', '#41 Covariance is not symmetric\n#52 Too slow\n')
  const title = say('搜索议题', 'Search issues')
  // Shared by several calls and by the approval, so they all show the same arguments. It holds a
  // string, a number, a nested object and a null on purpose of range: JSON.stringify keeps the
  // null, where an undefined field would vanish from the approval's detail.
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

/**
 * The arguments hold just the action and a fixed ref, whatever the step is. Typed text, target,
 * error and the rest go into the card alone, so a change to meta never shows up in the arguments.
 */
function browser(action: string, meta: Partial<BrowserToolMeta> = {}, more: Partial<ToolPart> = {}): ToolPart {
  const full: BrowserToolMeta = { kind: 'browser', action, url: 'https://www.example.org/orders?page=2', ...meta }
  return tool('browser', { action, ref: 12 }, { meta: full, ...more })
}

/** Steps in the built-in browser, and the page in the hands of the user. */
export function browserChat(say: Say): Conversation {
  // Title and shot for the steps that have a page to show. The object is built once, so the open
  // step and the first click carry the same picture; the click spreads it into a new object to add
  // its target.
  const page = { title: say('我的订单 - 示例商店', 'My orders - Example store'), shot: screen() }
  // Steps without page in their card have the default address but no title or shot. In the second
  // answer held marks the steps where the user has the page, and the last step waits with an
  // approval of kind pay, which brings its own purpose, site and image.
  return chat('browser', say('浏览器步骤', 'Steps in the browser'), [
    sent(say('看看订单到哪了', 'Where is my order?')),
    answer([
      browser('open', page),
      browser('click', { ...page, target: say('查看物流', 'Track the parcel') }),
      browser('type', { text: 'SF1234567' }),
      browser('select', {}),
      browser('scroll', {}),
      browser('wait', { text: say('已签收', 'Delivered') }),
      browser('click', { error: say('没有这个元素', 'There is no such element') }, { status: 'error' }),
      browser('click', {}, { status: 'denied' }),
    ]),
    sent(say('登录后再看', 'Log in first')),
    answer(
      [
        browser('open', { held: true }, { status: 'running' }),
        browser(
          'ask_user',
          {
            held: true,
            ask: say(
              '请在页面上登录，输入短信验证码，完成后交还给我。密码我看不到，也不会记录。',
              'Please log in on the page and enter the code from your phone, then hand it back. I neither see nor keep your password.',
            ),
          },
          { status: 'running' },
        ),
        browser(
          'click',
          { target: say('提交订单', 'Place the order') },
          {
            status: 'waiting',
            approval: {
              risk: 'browser',
              kind: 'pay',
              title: say('点「提交订单」', 'Click “Place the order”'),
              purpose: say('订两张 7 月 3 日的船票，共 120 元', 'orders two ferry tickets for 3 July, ¥120'),
              site: 'example.org',
              image: screen(),
            },
          },
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}

/**
 * The action serves twice, as the name of the tool call and as the action in the card, so the two
 * match unless meta overrides it. The arguments stay empty; what a step did can be read from its
 * card alone.
 */
function computer(action: string, meta: Partial<ComputerMeta> = {}, more: Partial<ToolPart> = {}): ToolPart {
  return tool(action, {}, { meta: { kind: 'computer', action, ...meta }, ...more })
}

/** Steps on the user's computer, and what is asked before them. */
export function computerChat(say: Say): Conversation {
  const notes = say('记事本', 'Notepad')
  // Both numbers lie between 0 and 1, and the same mark goes with the default screen and with one
  // of 1280 by 500, so it is not tied to one picture size.
  const mark = { x: 0.21, y: 0.73 }
  // Access comes first and the steps that use it follow. The second answer holds two waiting
  // approvals at once: one of kind access, with an empty title, a list of apps and a missing one,
  // and one of kind send, with a title, an image and a mark. Before them stands a running click
  // that is paused.
  return chat('computer', say('操作电脑', 'Using the computer'), [
    sent(say('把会议记录存一下', 'Save the minutes')),
    answer([
      computer('request_access', {
        apps: [
          { name: notes, tier: 'full' },
          { name: 'Safari', tier: 'view' },
        ],
      }),
      computer('screenshot', { shot: screen() }),
      computer('left_click', { shot: screen(), mark, app: notes, target: say('保存', 'Save') }),
      computer('type', { app: notes, text: say('周会：\n1. 进度', 'Weekly:\n1. Progress') }),
      computer('key', { text: 'Ctrl+S' }),
      computer('scroll', { app: notes, text: 'down' }),
      computer(
        'left_click',
        { app: notes, error: say('屏幕变了，找不到这个位置', 'The screen has changed') },
        { status: 'error' },
      ),
    ]),
    sent(say('再发给小李', 'And send them to Lee')),
    answer(
      [
        computer('left_click', { app: notes, paused: true }, { status: 'running' }),
        computer(
          'request_access',
          {},
          {
            status: 'waiting',
            approval: {
              risk: 'computer',
              kind: 'access',
              title: '',
              detail: say('要打开邮件，把会议记录发给小李。', 'To open the mail program and send the minutes to Lee.'),
              apps: [
                { key: 'mail', name: say('邮件', 'Mail'), exe: '', tier: 'full', running: true },
                { key: 'notes', name: notes, exe: '', tier: 'view', running: false },
              ],
              missing: ['Outlook'],
            },
          },
        ),
        computer(
          'left_click',
          {},
          {
            status: 'waiting',
            approval: {
              risk: 'computer',
              kind: 'send',
              title: say('在「邮件」里点「发送」', 'Click “Send” in Mail'),
              site: say('邮件', 'Mail'),
              image: screen(1280, 500),
              mark,
            },
          },
        ),
      ],
      { status: 'streaming', finishedAt: undefined },
    ),
  ])
}
