const patterns = [
  // Keys of well-known services, by their prefixes.
  /\bsk-[\w-]{16}/,
  /\b(AKIA|ASIA)[A-Z\d]{16}\b/,
  /\bgh[pousr]_[A-Za-z\d]{30}/,
  /\bxox[abprs]-[A-Za-z\d-]{10}/,
  /\bAIza[\w-]{30}/,
  /-----BEGIN [A-Z\d ]*PRIVATE KEY( BLOCK)?-----/,
  // What is called a key or a password, also in the quotes of JSON or the stars of Markdown.
  /(api[_ -]?key|secret|token|密钥|令牌)["'`*]*\s*[是为:：=]\s*\S{8}/i,
  /(密码|口令|password|passwd|pwd)["'`*]*\s*[是为:：=]\s*\S/i,
  // After the English "is" a sentence may go on, so only what is no word counts.
  /\b(password|passwd|pwd|api[_ -]?key) is (?![a-z-]+[.,;]?(\s|$))\S/i,
  // The number of an identity card.
  /(?<![a-z\d])\d{17}[\dx](?![a-z\d])/i,
]

/** Whether a text holds a password, a key, or the number of an identity or bank card. Memory never keeps these. */
export function looksSecret(text: string): boolean {
  const longTokens = text.match(/[\w-]{36,}/g) ?? []
  const numbers = text.match(/(?<!\d)(?:\d[ -]?){12,18}\d(?!\d)/g) ?? []
  // Dates and check digits stand beside a card's number, and seem to go on with it.
  const inGroups = text.match(/(?<!\d)\d{4}([ -]?)(\d{4}\1\d{4}\1\d{4}|\d{6}\1\d{5})(?!\d)/g) ?? []
  return (
    patterns.some(pattern => pattern.test(text)) ||
    longTokens.some(token => /\d/.test(token) && /[a-z]/i.test(token)) ||
    [...numbers, ...inGroups].some(passesLuhn)
  )
}

function passesLuhn(number: string): boolean {
  const digits = [...number.replace(/\D/g, '')].reverse().map((digit, place) => Number(digit) * (place % 2 ? 2 : 1))
  return digits.reduce((sum, digit) => sum + (digit > 9 ? digit - 9 : digit), 0) % 10 === 0
}
