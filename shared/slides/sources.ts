/** Where figures are from, and what else is meant to be small. */
export const isSource =
  /^\s*(\*|\(?\d\)|(data )?sources?\b|quellen?\b|fuentes?\b|fontes?\b|fonti\b|bron\b|źródło|zdroj\b|izvor\b|forrás|surs[aă]|sumber\b|nguồn|πηγή|käll[ao]r?\b|kilder?\b|lähde|kaynak|источник|джерело|מקור|المصدر|notes?\b|nota\b|hinweis|anmerkung|数据来源|来源|资料来源|資料來源|出典|資料|注|출처)/i
