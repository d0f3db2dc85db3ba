/*
 * Draws the calls that use, read or save a skill as one kind of step. The tool's name picks the
 * pair of words, and the status picks one of the two; any name other than the two tested here
 * counts as using a skill.
 */
import { memo } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { SkillToolMeta } from '../../../shared/tools/tool-cards'
import { stepFailure } from '../../content/steps/step-failure'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { SkillsIcon, TextFileIcon } from '../../kit/icons'
import { openSettings } from '../../state'

/** The calls with which the model uses, reads and keeps its skills. */
export const SkillCard = memo(function SkillCard({ part }: { part: ToolPart }) {
  const { name: tool, status } = part
  const meta = toolMeta<SkillToolMeta>(part, 'skill')
  const args = parseToolArgs(part.args)
  // The arguments supply the name as long as the card data has none.
  const skill = meta?.name || textArg(args, 'name')
  const reads = tool === 'read_skill_file'
  // Only an explicit false says that the skill existed before; without card data a finished save
  // reads "保存技能".
  const words = reads
    ? { done: '读取技能文件', doing: '正在读取技能文件' }
    : tool === 'save_skill'
      ? { done: meta?.created === false ? '修改技能' : '保存技能', doing: '正在保存技能' }
      : { done: '使用技能', doing: '正在读取技能' }
  // A leading "./" is dropped from the path, so "report" and "./a.md" give "report/a.md". The link
  // to the settings waits for a save that is done.
  return (
    <ToolStep
      part={part}
      className="skill"
      icon={reads ? <TextFileIcon /> : <SkillsIcon />}
      verb={translate(status === 'running' ? words.doing : words.done)}
      detail={reads ? `${skill}/${textArg(args, 'path').replace(/^\.\//, '')}` : skill}
      below={
        tool === 'save_skill' &&
        status === 'done' && (
          <button type="button" className="link-button step-link" onClick={() => openSettings('skills')}>
            {translate('在设置里查看和修改')}
          </button>
        )
      }
    >
      {stepFailure(part)}
    </ToolStep>
  )
})
