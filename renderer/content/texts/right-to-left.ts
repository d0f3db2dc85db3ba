const letters = '[\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc]'
const anyLetter = new RegExp(letters)
const firstLetter = new RegExp(`^\\s*${letters}`)

/** Whether a line of a file is a sentence in Hebrew, Arabic or the like. Code begins otherwise, also with such names in it. */
export const beginsAtRight = (line: string) => firstLetter.test(line)

/** Whether a paragraph runs from the right, as browsers judge it: by its first letter. */
export const runsFromRight = (text: string) => anyLetter.test(/\p{L}/u.exec(text)?.[0] ?? '')
