/** Names of layouts in the languages that templates mostly come in. */
export const named = {
  references: /references|bibliogra|literatur|литератур|referenser|referencias|referências|参考文献|참고 ?문헌/i,
  section:
    /section|divider|chapter|abschnitt|kapit|cap[ií]t|chapitre|trenn|intertitre|secci|seção|sezione|hoofdstuk|rozdzia|розділ|раздел|bölüm|章节|节标题|过渡|セクション|간지|구역/i,
  quote:
    /quote|quotation|testimonial|\bvoices?$|zitat|\bstimmen?\b|\bcit(a|at|aat|ação|azione|ation)\b|cytat|цитат|alıntı|引用|引文|名言|客户评价|の声|인용|اقتباس|ציטוט|trích dẫn|kutipan/i,
  statement:
    /statement|key message|(one|single) sentence|kernaussage|kernbotschaft|merksatz|leitsatz|(ein|einen) satz|\bphrase\b|message clé|\bfrase\b|mensaje clave|messaggio chiave|kernboodschap|stelling|金句|一句话|ひとこと/i,
  end: /thank|closing|^(end|fine?|fim|slut|slot|konie?c)\b|danke|schluss|merci|gracias|cierre|despedida|grazie|chiusura|obrigad|encerramento|bedankt|afsluit|dziękuj|zakończ|спасибо|结束|致谢|谢谢|감사/i,
  data: /chart|diagra|\bgraph|\bgr[aá]f|wykres|\btab(le|el|la|lo)|диагра|таблиц|图表|表格|グラフ|차트/i,
  special:
    /greet|welcome|begr[uü]|kontakt|contact|agenda|quote|zitat|cita|image|picture|photo|bild|foto|cover|封面|目录|do not|nicht|ne pas|no usar|vertical|vertikal/i,
}
