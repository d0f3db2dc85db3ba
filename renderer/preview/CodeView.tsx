import { ArtifactCodeView } from '../content/code/ArtifactCodeView'

/** More is no longer read, only scrolled past. */
export const longestText = 400_000

export function CodeView({ text, lang = 'plaintext' }: { text: string; lang?: string }) {
  return <ArtifactCodeView code={text.slice(0, longestText)} lang={lang} follow={false} />
}
