/** In the languages that templates mostly come in. */
const template =
  '(template|slide master|master slides?|vorlage|folienmaster|mod[èe]le|gabarit|masque|plantilla|modello|modelo|sjabloon|szablon\\p{L}*|шаблон\\p{L}*|模板|模版|テンプレート|템플릿)'
const using = [
  `(how|using|use|rules|guide|guidelines|instructions?|tips|notes|hints|working) (to use |to |for |of |on |with |about )*(this|the|our) ${template}`,
  `${template} (guide(lines)?|instructions|rules|tips|how-?to|works)`,
  `(hinweise?|regeln|anleitung|tipps|arbeiten|so \\p{L}+( sie)?) (zu |zur |zum |für |mit )*(die |der |dieser? |unserer? )?${template}`,
  `(mode d.emploi|consignes|règles|conseils|utiliser|utilisation|cómo usar|usar|uso|normas|instrucciones|reglas|come usare|usare|istruzioni|regole|como usar|instruções|regras|gebruik|zasady|instrukcja|как использовать|использование|правила)( \\p{L}{1,3})* (ce |du |cette |esta |questo |este |dit |deze )?${template}`,
  '(模板|模版|テンプレート|템플릿)(の|을|를| )?(使用|使い方|利用|사용|说明|指南|规范)',
  '使用(本|此|该)?(模板|模版)(说明|指南|规范|的)',
  '(delete|remove) this (slide|page)|diese (folie|seite) (bitte )?(löschen|entfernen)|supprime[rz] cette (diapositive|page)|elimin\\p{L}+ (esta|questa) (diapositiva|página|pagina)|删除(本|此)页',
  'not for (use in )?presentations?\\b|nicht für präsentationen|pas pour les présentations|no para presentaciones',
]
const told = new RegExp(`(?<!\\p{L})(${using.join('|')})`, 'iu')

/** A heading, a short line or the name of a layout that speaks to whoever fills a template, and not to listeners. */
export const tellsHowToUse = (line: string) => line.length <= 80 && told.test(line)
