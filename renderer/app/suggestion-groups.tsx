/*
 * Holds example prompts grouped by topic, as constant data without logic. Labels and prompts are
 * literals that do not pass through `translate` here.
 */
import type { ReactNode } from 'react'
import { CodeIcon, LearningIcon, StudyIcon, WritingIcon } from '../kit/icons'

export interface SuggestionGroup {
  id: string
  label: string
  icon: ReactNode
  /** Prompts to begin with. */
  items: string[]
}

/**
 * Some prompts end in a colon, which leaves the user's own text to follow it. The icons are
 * elements made once when the module loads.
 */
export const suggestionGroups: SuggestionGroup[] = [
  {
    id: 'write',
    label: '写作',
    icon: <WritingIcon />,
    items: [
      '帮我润色一段论文摘要，让表达更学术、更简洁',
      '写一封邮件给导师，汇报这周的研究进展和下一步计划',
      '把下面这段中文翻译成地道的学术英文：',
    ],
  },
  {
    id: 'learn',
    label: '学习',
    icon: <LearningIcon />,
    items: [
      '用直观的方式解释 Transformer 的注意力机制，并给出公式',
      '一步步推导卡尔曼滤波，并说明每一项的物理意义',
      '给我出 5 道关于傅里叶变换的练习题，附详细解答',
    ],
  },
  {
    id: 'code',
    label: '编程',
    icon: <CodeIcon />,
    items: [
      '用 PyTorch 实现一个带残差连接的 CNN，并解释每一层',
      '写一个可交互的网页，动态演示梯度下降的过程',
      '帮我画一张 Mermaid 流程图，展示模型训练的完整流程',
    ],
  },
  {
    id: 'research',
    label: '研究',
    icon: <StudyIcon />,
    items: [
      '搜索并总结最近一周大模型领域的重要进展',
      '对比 Mamba 和 Transformer 在长序列建模上的优缺点',
      '帮我为这个想法设计一组消融实验：',
    ],
  },
]
