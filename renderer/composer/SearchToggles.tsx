/*
 * Shows web search and deep research as two chips whose state comes from the store and whose
 * presses write back to it. The handlers keep one rule between them: switching the web off takes
 * research along, and switching research on brings the web.
 */
import { memo } from 'react'
import { translate } from '../../shared/texts/translate'
import { ResearchIcon, WebIcon } from '../kit/icons'
import { isResearchOn, patchSettings, setResearch, useStore } from '../state'
import { ToggleChip } from './ToggleChip'

/** Web search for every chat, and deep research for this one. There is no research without the web. */
export const SearchToggles = memo(function SearchToggles() {
  const web = useStore(({ settings }) => settings?.webSearch.enabled === true)
  const research = useStore(isResearchOn)
  const flipWeb = () => {
    if (web && research) setResearch(false)
    patchSettings('webSearch', { enabled: !web })
  }
  const flipResearch = () => {
    // With both off, flipWeb skips its own first line, as research is false, and writes enabled:
    // true.
    if (!research && !web) flipWeb()
    setResearch(!research)
  }
  return (
    <>
      <ToggleChip
        icon={<WebIcon />}
        label={translate('联网')}
        on={web}
        tip={translate(web ? '联网搜索已开启' : '开启联网搜索')}
        onClick={flipWeb}
      />
      <ToggleChip
        className="research-chip"
        icon={<ResearchIcon />}
        label={translate('研究')}
        on={research}
        tip={translate(
          research
            ? '深度研究已开启：列计划、多路搜索、读原文、交叉核对，写成带出处的报告'
            : '深度研究：列计划、多路搜索、读原文、交叉核对，写成带出处的报告',
        )}
        onClick={flipResearch}
      />
    </>
  )
})
