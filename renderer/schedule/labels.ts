import type { TaskRunEntry } from '../../shared/schedule'
import { translate } from '../../shared/texts/translate'
import { joinFacts } from '../content/texts/join-facts'

const runStatusLabels = new Map([
  ['running', '进行中'],
  ['done', '完成'],
  ['failed', '出错'],
  ['stopped', '停下了'],
])

/** "完成 · 补跑", "跳过 · 上一次还没跑完" */
export function runLabel({ status, manual, catchUp, why }: TaskRunEntry): string {
  const how = manual ? translate('手动') : catchUp && translate('补跑')
  return joinFacts(translate(runStatusLabels.get(status) ?? '跳过@@run'), how, why)
}

const scopeLabels = new Map([
  ['write', '改文件'],
  ['delete', '删除文件'],
  ['skill', '保存技能'],
  ['command', '运行命令'],
  ['command:', '运行命令：{0}'],
  ['budget', '超出单次任务上限'],
  ['media', '一次生成很多'],
  ['mcp', 'MCP：{0}'],
  ['browser', '在 {0} 上提交'],
  ['browser-delete', '在 {0} 上删除'],
])

/** A scope is a kind of step, then after a colon what it is taken on. Tool servers stand in it by their ids. */
export function allowScopeLabel(scope: string, servers: readonly { id: string; name: string }[] = []): string {
  const [subject = ''] = scope.startsWith('mcp:') ? scope.split(' ') : [scope] // its tools follow
  const [kind = '', ...target] = subject.split(':')
  const server = servers.find(({ id }) => subject === `mcp:${id}`)
  const label = kind.startsWith('computer')
    ? '操作电脑：{0}'
    : scopeLabels.get(kind === 'command' && target.length > 0 ? 'command:' : kind)
  return label ? translate(label, server?.name || target.join(':')) : scope
}
