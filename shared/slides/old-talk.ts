// When a talk was given, and what was stamped on it. Its house keeps neither for the next one.

/** A whole date, a month with its year, or a meeting with its. */
const day =
  /\b\d{1,2}[./ -]{1,2}(\d{1,2}|\p{L}{3,9})[./ -]{1,2}(\d{4}|\d{2})\b|\d{4}年\d{1,2}月|\b(jan|feb|m[aä]r|apr|ma[iy]|jun|jul|aug|sep|o[ck]t|nov|de[cz]|janv|févr|avr|juin|juil|août|ene|abr|ago|dic)\p{L}*\.? (\d{1,2}, ?)?(19|20)\d\d\b|^(19|20)\d\d$/iu
const meeting =
  /\bmeeting\b|bijeenkomst|vergadering|besprechung|sitzung|réunion|reuni[óã]|riunione|\bm[øö][dt]e\b|spotkanie|toplantı|совещани|засідання|会议|會議|会議|회의|例会|versammlung\b|aufsichtsrat|board of directors|assemblée générale|asamblea|assemble(ia|a)\b|lenkungs(kreis|ausschuss)|steering committee|comité de (marque|direction|pilotage|dirección)|conseil d['’]administration|consiglio (di |d['’])amministrazione|consejo de administración|conselho de administração/i
export const event =
  /workshop|conference|congress|symposium|seminar|summit|tagung|kongress|konferen[sz]|congrès|colloque|congreso|conferencia|convegno|大会|论坛|研讨会/i
const secret =
  /confiden[ctz]|kon?fiden[cst]|vertraulich|vertrouwelijk|fortrolig|luottamuks|poufn|důvěrn|dôvern|bizalmas|povjerljiv|поверљив|поверителн|конф[иі]денц|εμπιστευτικ|gizli|rahasia|סודי|سري|محرمانه|机密|機密|保密|대외비|기밀|社外秘|internal use|nur intern|uso interno|usage interne|εσωτερικ|внутр[еі]нн|wewnętrzn|intern[ae]? (bruk|brug|gebruik|use)|内部/i
const unfinished =
  /draft|preliminary|entwurf|vorläufig|brouillon|borrador|bozza|rascunho|черновик|טיוטה|مسودة|草稿|初稿|下書き/i
const named =
  /(?<!\p{L})([Pp]repared|[Pp]resented|[Pp]roposal|[Oo]ffer|[Aa]ngebot|[Ee]rstellt|[Vv]orgestellt|[Pp]répar\p{L}+|[Pp]résent\p{L}+|[Pp]reparad[ao]|[Pp]resentad[ao]|[Pp]ropuesta|[Pp]reparat[ao]|[Pp]resentat[ao]) (for|by|to|für|von|pour|par|para|por|per|da) \p{Lu}/u

const thanks =
  /谢|謝|thank|dank|merci|gra[cz]i|obrigad|takk?\b|kiitos|dzięku|děkuj|köszön|teşekkür|terima kasih|cảm ơn|спасиб|дякуємо|ευχαριστ|תודה|شكر|سپاس|ありがとう|감사|고맙|批评指正|敬请|q\s*&\s*a|questions|\bsee you\b|bis bald|auf wiedersehen|au revoir|à bientôt|hasta (pronto|luego)|arrivederci|tot ziens|再见|再見/i

/** What a last page says: thanks, or where to write to. */
export const isFarewell = (text: string) => thanks.test(text) || /[^\s@]@[^\s@]+\.\p{L}|\bwww\./u.test(text)

/** An address or a telephone number. */
export const saysContact = /\S@\S|www\.|\+?\d[\d /()-]{6,}\d/

/** Numbers of the lines down a page, or of a scale. */
const countsOn = /^\d+( \d+){3,}$/
const since =
  />\s*(since|est\.?|established|founded|seit|gegr\.?|gegründet|depuis|fondée? en|desde|fundad[ao] e[nm]|dal|fondata nel|sinds|sedan|siden|od|с)\s*</i

export const isMeeting = (text: string) => meeting.test(text)
export const isOfOneDay = (text: string) =>
  !/©|\(c\)|copyright/i.test(text) &&
  !countsOn.test(text) &&
  (day.test(text) || ((isMeeting(text) || event.test(text)) && /(19|20)\d\d/.test(text)))
/** The year in which the house began: older than any such file, or beside a text like "Since" on the same sheet. */
export const isFounding = (text: string, sheet: string) =>
  /^(1\d|20)\d\d$/.test(text) && (Number(text) < 2007 || since.test(sheet))
export const isSecret = (text: string) => secret.test(text)
export const isUnfinished = (text: string) => unfinished.test(text)

/** Whom it was made for, or who spoke. Many a house says on each page that it is "prepared for the client". */
export const namesListener = (text: string) => named.test(text)
export const isStamp = (text: string) => secret.test(text) || isUnfinished(text)
