import type { Artifact } from '../content/artifacts/artifact'
import { artifactPageHtml } from '../content/artifacts/artifact-page'

/** The artifact as a page for any browser. Others don't reach the scripts that we lend to previews, so it carries them. */
export async function standalonePage(artifact: Artifact, dark: boolean): Promise<string> {
  const html = artifactPageHtml(artifact, dark)
  const [tag, address] = (artifact.kind === 'mermaid' && /<script src="([^"]+)">/.exec(html)) || []
  if (!tag || !address) return html
  const script = await (await fetch(address)).text()
  return html.replace(tag, () => `<script>${script.replaceAll('</script', '<\\/script')}`)
}
