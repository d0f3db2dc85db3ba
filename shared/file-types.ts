/** The part after the last dot in lower case; the whole name when there is none ("dockerfile"). */
export function fileExt(name: string): string {
  return name.split('.').at(-1)?.toLowerCase() ?? ''
}

/** Files that are surely text. Others are looked into. */
export const textExtensions: ReadonlySet<string> = new Set(
  `txt md markdown csv tsv json jsonl xml yaml yml toml ini cfg conf log tex bib rst org py ipynb js jsx ts tsx mjs cjs
  html htm css scss less vue svelte c h cpp cc hpp cs java kt swift go rs rb php lua r m jl sql sh bash zsh ps1 bat cmd
  dockerfile makefile cmake gradle properties v sv vhd vhdl proto graphql srt vtt`.split(/\s+/),
)
