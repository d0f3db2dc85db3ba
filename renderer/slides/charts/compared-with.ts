// What a chart has beside the values that it is about, by the names of its series.

/** What was wanted and never measured. */
export const isGoal = (name: string) => goal.test(name)

/** How it was before, or is without what the slide tells of. */
export const isEarlier = (name: string) => earlier.test(name)

const wordsOf = (spaced: string, others: string) => new RegExp(`(?<!\\p{L})(?:${spaced})(?!\\p{L})|${others}`, 'iu')

const goal = wordsOf(
  'plan|planned|budget|budgeted|target|goal|ziel|soll|plan(?:wert|zahlen)|objectif|cible|prévu|objetivo|meta|presupuesto|obiettivo|orçamento|doel|begroting|cel|mål|план|цель|бюджет',
  '预算|计划|目标|予算|計画|目標|목표|예산',
)

const earlier = wordsOf(
  'before|previous|prior|last year|without|vor|vorher|bisher|vorjahr|ohne|avant|précédente?|sans|antes|anterior|sin|prima|precedente|senza|sem|voor|vorig|zonder|przed|bez|före|før|utan|uden|uten|до|без',
  '之前|以前|去年|前年|没有|なし|이전|작년|없이',
)
