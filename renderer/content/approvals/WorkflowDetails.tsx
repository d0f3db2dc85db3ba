import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { WorkflowApproval } from '../../../shared/tools/tool'
import { Collapse } from '../../kit/motion/Collapse'
import { ScrollingText } from '../../kit/ScrollingText'
import { revealDirectionSigns } from '../texts/direction-signs'
import { ToTheEnd } from './ToTheEnd'

/** What a workflow is going to do, down to its script. */
export function WorkflowDetails({ approval }: { approval: WorkflowApproval }) {
  // An empty name, description or script counts as absent, because the fallbacks and the script's
  // condition test for truthiness rather than for undefined.
  const { name, description, phases, script } = approval.workflow
  const [open, setOpen] = useState(false)
  return (
    <>
      <p className="approve-title">{name || approval.title}</p>
      <p className="approve-note">{description || approval.detail}</p>
      {phases.length > 0 && (
        <div className="approve-phases">
          {phases.map((phase, i) => (
            <span key={i} className="tag">
              {phase}
            </span>
          ))}
        </div>
      )}
      <p className="approve-note">
        {translate('它会在后台派出许多子智能体一起做，用的 token 可能比平常多很多；运行时可以随时暂停或停止。')}
      </p>
      {script && (
        <>
          <button
            type="button"
            className="link-button approve-link"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
          >
            {translate(open ? '收起脚本' : '查看脚本')}
          </button>
          <Collapse open={open}>
            <ToTheEnd>
              <ScrollingText>{revealDirectionSigns(script)}</ScrollingText>
            </ToTheEnd>
          </Collapse>
        </>
      )}
    </>
  )
}
