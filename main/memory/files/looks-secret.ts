import { cardNumberIn } from '../../../shared/basics/card-number'
import { inOtherLanguages } from '../../../shared/tools/risky-words'

/** Whether a text holds a password, a key, or the number of a document, a card or an account. Memory never keeps these. */
export function looksSecret(given: string): boolean {
  const text = given.normalize('NFKC')
  // Of a long text without a blank the patterns look at every place to its end: piece by piece that takes no time.
  for (let at = 0; at === 0 || at < text.length; at += pieceLength) {
    if (pieceLooksSecret(text.slice(Math.max(0, at - overlap), at + pieceLength))) return true
  }
  return false
}

const pieceLength = 2000
/** No secret is longer, with the words that tell of it. */
const overlap = 400

function pieceLooksSecret(text: string): boolean {
  return keys.some(pattern => pattern.test(text)) || holdsLongToken(text) || holdsPassword(text) || holdsNumber(text)
}

const keys = [
  // Of well-known services, by their prefixes.
  /\bsk-[\w-]{16}/,
  /\b[prs]k_(live|test)_\w{10}/,
  /\b(AKIA|ASIA)[A-Z\d]{16}\b/,
  /\bgh[pousr]_[A-Za-z\d]{30}/,
  /\bglpat-[\w-]{16}/,
  /\bxox[abprs]-[A-Za-z\d-]{10}/,
  /\bAIza[\w-]{30}/,
  /\beyJ[\w-]{10,}\.[\w-]{10}/,
  /-----BEGIN [A-Z\d ]*PRIVATE KEY( BLOCK)?-----/,
  // Of bought programs.
  /\b([A-Z\d]{5}-){4}[A-Z\d]{5}\b/,
  // What is called a key, also in the quotes of JSON or the stars of Markdown.
  /(api[_ -]?key|secret|token|密钥|令牌)["'`*]*\s*[是为:：=]\s*\S{8}/i,
  /(api[_ -]?key|secret key|access token|密钥|令牌)["'`*]*\s+(is\s+)?(?=\S*\d)[\w-]{8}/i,
  // The words that bring back a wallet.
  /(助记词|(seed|recovery|secret) (phrase|words)|mnemonic)[\s:：=,，"'“]{0,10}(is|are|是|为)?[\s:：=,，"'“]{0,10}([a-z]{3,8}[\s,]+){11}[a-z]{3,8}/i,
]

function holdsLongToken(text: string): boolean {
  return (text.match(/[\w-]{36,}/g) ?? []).some(token => /\d/.test(token) && /[a-z]/i.test(token))
}

/** What opens a door, a phone or an account. */
const password = [
  inOtherLanguages.password,
  /密码(?![学本])|口令|暗号|(验证|安全|解锁|开锁|开门|恢复|备用|门禁|pin ?)码/,
  /\b(pass-?(word|code|phrase)|passwd|pwd|puk|cv[vc]2?)s?\b( code| number)?/,
  /\b(door|gate|entry|entrance|access|alarm|lock|locker|unlock|safe|security|recovery|backup|login|garage) codes?\b/,
  /\bcombination\b(?! of)/,
  /\b(code|combination) (for|to|of) (the|my|our|his|her|their) [a-z]+( [a-z]+)?/,
]
  .map(({ source }) => source)
  .join('|')
const amount =
  /(?!\s*([位次天个年月分元块人%]|小时|characters|chars|digits|letters|(day|time|year|month|week|hour|minute|user|account)s?\b))/
/** With a digit in it, and neither a date nor an amount of something. */
const code = /(?!(19|20)\d\d[-/.]\d)(?=[^\s\d]{0,40}\d)[\w@#$%^&*!?.+~-]{3,}(?!\w)/.source + amount.source

/** Chips have pins, too, and programs are pinned to a version: only digits alone are one that opens something. */
const pin = /\bpins?\b( code| number)?/.source
const digits = /(?<![\w.,-])\d{4,}(?!\w|[-/.,]\d)/.source + amount.source

/** Behind such words, with or without "is", or before them. */
const besideWords = (words: string, secret: string) => [
  new RegExp(`(${words})["'\`*\\s:：=#]*${secret}`, 'i'),
  new RegExp(
    `(${words})[^\\n。.;；!?！？]{0,40}?(是|为|成了?|は|\\sé\\s|[:：=]|\\b(is|to|now|ist|lautet|est|es)\\b( still| now| again)?)["'“「\\s]*${secret}`,
    'i',
  ),
  new RegExp(
    `(?<!\\w)${secret}\\s*(就?是|is (my|our|the|his|her|their)\\s)[^\\n，,。.]{0,20}(${words})(?=[\\s,，。.!！]|$)`,
    'i',
  ),
]

const passwords = [
  new RegExp(`(密码|口令|password|passwd|pwd|${inOtherLanguages.password.source})["'\`*]*\\s*[是为は:：=]\\s*\\S`, 'i'),
  // After the English "is" a sentence may go on, so only what is no word counts.
  /\b(password|passwd|pwd|api[_ -]?key) is (?![a-z-]+[.,;]?(\s|$))\S/i,
  ...besideWords(password, code),
  ...besideWords(pin, digits),
  new RegExp(`(${password})\\s*["'“「『\`][^\\n"'”」』\`]{3,40}["'”」』\`]`, 'i'),
  // What opens something, and what stands beside the name of an account.
  /\b(un)?(lock|open)s? (with|by|using) \d{3,}(?![\d.,]* [a-z])/i,
  /(输入|按|用)\s*\d{3,}#?\s*(开门|开锁|解锁)/,
  /\S@\S+\s*[/|:：]\s*(?=\S*\d)(?=\S*[a-z])[^\s/]{5}/i,
  /(门禁|保险[箱柜])\s*[:：]?\s*\d{4,8}(?![\d\s]*[\d元块])/,
]

/** A program that keeps passwords. Its name may look like one. */
const managers =
  /(密码|パスワード|pass(word|wort)s?)[\s-]?(管理|マネージャー|manager)|(gestionnaire|gestor|gerenciador) de (mots? de passe|contraseñas|senhas)/gi

function holdsPassword(text: string): boolean {
  const plain = text.replace(managers, '…')
  return passwords.some(pattern => pattern.test(plain))
}

const numbers = [
  // An identity card, and a number of the American social security.
  /(?<![a-z\d])\d{6}[ -]?\d{8}[ -]?\d{3}[\dx](?![a-z\d])/i,
  /(?<![\d-])\d{3}-\d{2}-\d{4}(?![\d-])/,
]

const documents =
  /护照|身份证|通行证|驾照|驾驶证|居住证|居留证|军官证|证件号|签证号|社保卡?号|医保卡?号|税号|passport|driv(er'?s|ing) licen[cs]e|\bid (card|number|no)\b|identity card|national id|social security|national insurance|\bssn\b|tax (id|number)|residence permit|visa number|insurance number/gi
const accounts =
  /卡号|(银行|信用|储蓄|借记)卡|银行账[号户]|iban|bank account|account (number|no)\b|routing number|sort code|(credit|debit|bank) card|card (number|no)\b/gi

function holdsNumber(text: string): boolean {
  const plain = text
    .replace(/\b(no|nr)\./gi, '$1')
    .replace(/(19|20)\d\d\s?[-/.年]\s?\d{1,2}(\s?[-/.月]\s?\d{1,2})?|\b\d{1,2}[-/.]\d{1,2}[-/.](\d{4}|\d\d)\b/g, '…')
  return (
    numbers.some(pattern => pattern.test(text)) ||
    isNumbered(plain, documents, 6) ||
    isNumbered(plain, accounts, 8) ||
    (text.match(/\b[A-Z]{2}\d\d(?: ?[A-Z\d]{4}){2,7}(?: ?[A-Z\d]{1,3})?\b/g) ?? []).some(isIban) ||
    cardNumberIn(text) !== undefined
  )
}

/** Behind the name, in the same sentence, stands a number with so many digits. */
function isNumbered(text: string, names: RegExp, digits: number): boolean {
  return [...text.matchAll(names)].some(({ 0: name, index }) => {
    const [after = ''] = /^[^\n,，。.;；!！?？]{0,50}/.exec(text.slice(index + name.length)) ?? []
    return (after.match(/[A-Z\d](?:[ -]?[A-Z\d])*/g) ?? []).some(run => run.replace(/\D/g, '').length >= digits)
  })
}

/** The number of a bank account, which checks itself. */
function isIban(text: string): boolean {
  const number = text.replaceAll(' ', '')
  const digits = [...number.slice(4), ...number.slice(0, 4)].map(sign => Number.parseInt(sign, 36)).join('')
  return [...digits].reduce((rest, digit) => (rest * 10 + Number(digit)) % 97, 0) === 1
}
