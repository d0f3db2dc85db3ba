const tags = String.raw`(?:\s*<(?!w:fld|/w:p>)[^<>]*>)*\s*`
const command = String.raw`\s*(?:PAGE|NUMPAGES)\b`
const unwritten = new RegExp(
  `(<w:instrText\\b[^<>]*>${command}[^<]*</w:instrText>${tags})(<w:fldChar\\b[^<>]*"separate"[^<>]*>${tags})?(?=<w:fldChar\\b[^<>]*"end")`,
  'gi',
)
const unwrittenSimple = new RegExp(
  `(<w:fldSimple\\b[^<>]*w:instr="${command}[^<>]*?)(?:/>|>(${tags})</w:fldSimple>)`,
  'gi',
)

/** Many programs leave it to Word to write the number of a page. Whoever reads the text needs to see one. */
export const withPageNumbers = (xml: string): string =>
  xml
    .replace(unwritten, (_, before: string, result = '<w:fldChar w:fldCharType="separate"/>') => {
      return `${before}${result}<w:t>1</w:t>`
    })
    .replace(unwrittenSimple, '$1>$2<w:r><w:t>1</w:t></w:r></w:fldSimple>')
