import type { ApprovalMode } from '../../shared/settings/settings'
import { AlwaysAskIcon, type Icon, NeverAskIcon, SeldomAskIcon } from '../kit/icons'

/** When file and command tools ask the user, in the order in which the modes are offered. */
export const approvalModes: { value: ApprovalMode; label: string; desc: string; icon: Icon }[] = [
  {
    value: 'ask',
    label: '需要审批',
    icon: AlwaysAskIcon,
    desc: '新建、修改、移动、删除文件和运行命令，都要你点「允许」；读取只在可能保密时问你。',
  },
  {
    value: 'auto',
    label: '自动审批',
    icon: SeldomAskIcon,
    desc: '文件夹里的新建和修改自动进行（都有备份，可以撤销）；删除文件和有风险的命令仍会问你。',
  },
  {
    value: 'full',
    label: '不需要审批',
    icon: NeverAskIcon,
    desc: '所有操作都直接执行，不再询问。修改过的文件仍有备份，但请只在信任的任务里使用。',
  },
]
