/*
 * Builds the text from which the model answers questions about the program: a fixed introduction,
 * one line for each settings page, and closing hints. Page names and names in braces are keys for
 * translate, looked up anew on each call, so they follow the language that is set at that moment,
 * while the explanations stay English.
 */
import { translate } from '../../../shared/texts/translate'

/** By the tab of the settings. Names in braces are those that the user sees. */
const settings: Record<string, string> = {
  通用: 'language, light or dark, size of the letters, {桌宠} (the animal by the message box), {完成时通知}, going on while the window is closed',
  模型服务: 'services, their keys and models. A smaller model costs less',
  对话: 'power: {省 token} costs least, {全力} does most, and only there are sub-agents, teams and workflows; instructions for all chats; how much of older messages goes along; {自动生成标题}',
  记忆: 'what is remembered of the user: to read, change, delete or switch off',
  图片与视频: 'which models make pictures and videos',
  联网搜索: 'the search service; the logins of the built-in browser',
  本地文件: '{授权的文件夹}; {审批方式}: whether changes are asked about first; commands',
  操作电脑: 'whether other programs may be used, and which',
  'MCP 工具':
    'tool servers (MCP): {添加服务@@tools}, {从其他应用导入}, which of their tools are on and what is asked about first',
  技能: 'instructions for kinds of tasks: {新建技能}, or import them; also those of other applications',
  '子智能体@@many':
    'own kinds of sub-agents, their model; workflows, also own ones, which a message beginning with / runs',
  用量: 'tokens by day and model',
  网络: 'the proxy',
  数据: '{导出全部对话} saves them as a file, {导入对话} reads it on another computer; {数据位置}: the folder in which they lie, with the memory, skills and settings; deleting all',
  关于: 'version, updates, keys',
}

/** For questions about the program itself. */
export function aboutApp(): string {
  // The match is lazy, so that "{省 token} costs least, {全力}" gives two names and not one that runs
  // from the first brace to the last. All that stands between the braces is the key, with any part
  // after @@; a name put in without braces would reach the model untranslated.
  const named = (text: string) => text.replace(/\{(.+?)\}/g, (_, name) => `"${translate(name)}"`)
  const tabs = Object.entries(settings).map(([tab, text]) => `- ${translate(tab)}: ${named(text)}`)
  return [
    'Tavrin keeps chats and settings on this computer only. Settings (the gear at the lower left, or Ctrl+,) has these pages:',
    ...tabs,
    `In the list at the left, ${translate('「{0}」', translate('项目'))} gives chats that belong together their folders, instructions and model, and ${translate('「{0}」', translate('定时任务'))} holds what runs by itself.`,
    'A single chat is renamed, exported or deleted in the menu beside its name. What is not said here, you do not know: say so.',
  ].join('\n')
}
