// What a chart has beside the values that it is about, by the names of its series.

/** What was wanted and never measured. */
export const isGoal = (name: string) => goal.test(name)

/** How it was before. */
export const isEarlier = (name: string) => earlier.test(name)

const wordsOf = (latin: string, others: string) => new RegExp(`(?<!\\p{L})(?:${latin})(?!\\p{L})|${others}`, 'iu')

const goal = wordsOf(
  'plan|planned|budget|budgeted|target|goal|ziel|soll|plan(?:wert|zahlen)|objectif|cible|prévu|objetivo|meta|presupuesto|obiettivo|orçamento|doel|begroting|cel|mål',
  '预算|计划|目标|予算|計画|目標|목표|예산|план|цель|бюджет',
)

const earlier = wordsOf(
  'before|previous|prior|last year|vor|vorher|bisher|vorjahr|avant|précédente?|antes|anterior|prima|precedente|voor|vorig|przed|före|før',
  '之前|以前|去年|前年|이전|작년|до',
)
