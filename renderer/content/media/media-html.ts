/*
 * Turns the address of a medium into markup: a picture or player where the page may show it,
 * otherwise a card to click. `mediaHtml` makes the choice; `mediaBox` and `mediaCard` both write
 * the address into `data-src` and name their actions in `data-media-…` attributes, by which the
 * click handler finds them. The markup keeps addresses as they were given, and `loadableMediaHtml`
 * goes on to rewrite each `src` for the page. Everything is joined as strings, so labels, names
 * and addresses have to be escaped on their way in.
 */
import { siteOf } from '../../../shared/basics/addresses'
import { mediaKindLabel } from '../../../shared/media/media-markdown'
import { type MediaKind, mediaKindOf } from '../../../shared/models/model-kinds'
import { translate } from '../../../shared/texts/translate'
import { escapeHtml } from '../texts/escape-html'
import { fileNameOfUrl, isPlayableInPage, urlExt } from './addresses'
import { isHere, makeMediaLoadable, mayLoad } from './loadable-media'

/**
 * A picture, player or card for an address in an answer. It is plain markup, because it stands in the middle of rendered
 * Markdown; `handleMediaClick` brings its buttons to life.
 */
export function mediaHtml(address: string, label = ''): string {
  // An address whose kind isn't recognised is treated as a picture.
  const kind = mediaKindOf(address) ?? 'image'
  // Escaped once for both `src` and `data-src`. `mediaCard` is given the raw address instead and
  // escapes it itself; passing this one would escape it twice.
  const src = escapeHtml(address)
  // Format comes before permission: a video that the page can't play gets an "open" card even if
  // it may not be loaded, since loading wouldn't make it playable. Pictures are left out because
  // `isPlayableInPage` answers false for a picture's extension.
  if (kind !== 'image' && !isPlayableInPage(address)) return mediaCard(kind, address, label, 'open')
  if (!mayLoad(address)) return mediaCard(kind, address, label, 'load')
  if (kind === 'image') {
    const alt = escapeHtml(label || translate('查看大图'))
    // `loadFromWeb` waits for the load event before it puts the picture into the page, and a lazy
    // picture outside the page may not start loading at all.
    const lazy = isHere(address) ? ' loading="lazy"' : '' // the user waits for the other
    const picture = `<img class="md-img" src="${src}" alt="${alt}" role="button" tabindex="0"${lazy} draggable="false">`
    return mediaBox('image', src, picture, ['edit', 'ref', 'save'])
  }
  const player =
    kind === 'video'
      ? `<video class="md-video" src="${src}" controls preload="metadata" playsinline></video>`
      : `<audio class="md-audio" src="${src}" controls preload="metadata"></audio>`
  // Only a `zivel-file:` medium is offered to the system's program; one from the web or inside a
  // `data:` address can just be saved.
  return mediaBox(kind, src, player, /^zivel-file:/i.test(address) ? ['open', 'save'] : ['save'])
}

/** The same as the page can take it in by itself. */
export function loadableMediaHtml(address: string, label?: string): string {
  // What a template holds is inert, so nothing is requested while the addresses are still the
  // original ones. In an ordinary element, a picture would begin to load as soon as the markup is
  // set.
  const template = document.createElement('template')
  template.innerHTML = mediaHtml(address, label)
  makeMediaLoadable(template.content)
  return template.innerHTML
}

/**
 * Each tool also needs an outline of the same name in `mediaIcons`, and a `data-media-…` entry
 * among the actions of the click handler.
 */
type MediaTool = keyof typeof tools

/**
 * `src` and `content` go in unchanged, so the caller must have escaped them.
 */
function mediaBox(kind: string, src: string, content: string, buttons: MediaTool[]): string {
  return `<span class="media media-${kind}" data-src="${src}">${content}${toolStrip(buttons)}</span>`
}

/** Stands for a format that only the system's player knows, or for what isn't loaded yet. All of it can be clicked. */
function mediaCard(kind: MediaKind, address: string, label: string, does: 'open' | 'load'): string {
  const word = mediaKindLabel(kind)
  // Without a label, `clip.mkv?x=1` is named `clip.mkv`; a `data:` address has no file name and
  // falls back to the word for its kind.
  const name = label || fileNameOfUrl(address) || word
  // Parts that don't apply are false or empty and are filtered out below. The kind is left out
  // when it already serves as the name, and the extension, such as `MKV`, appears only on cards
  // that open.
  const facts = [
    name !== word && word,
    does === 'open' && urlExt(address).toUpperCase(),
    !isHere(address) && siteOf(address),
    translate(does === 'open' ? '点击用系统播放器打开' : '点击加载'),
  ]
  const sub = facts.filter(Boolean).join(' · ')
  const icon = `<span class="mf-icon ${kind}">${mediaIcon(cardIcons[kind])}</span>`
  const text = `<span class="mf-meta"><span class="mf-name">${escapeHtml(name)}</span><span class="mf-sub">${escapeHtml(sub)}</span></span>`
  // The card itself carries the action, and the save button lies inside it. That works because the
  // handler looks for `data-media-save` before `data-media-open`. `data-label` keeps the label as
  // given, not the name shown, so that a loaded medium doesn't take a file name for its label.
  return `<span class="media media-file" data-src="${escapeHtml(address)}" data-label="${escapeHtml(label)}" data-media-${does} role="button" tabindex="0">${icon}${text}${does === 'open' ? toolStrip(['save']) : ''}</span>`
}

function toolStrip(buttons: MediaTool[]): string {
  return `<span class="media-tools">${buttons.map(mediaButtonHtml).join('')}</span>`
}

function mediaButtonHtml(tool: MediaTool): string {
  const tip = escapeHtml(translate(tools[tool]))
  return `<button class="media-btn" type="button" data-media-${tool} data-tip="${tip}" aria-label="${tip}">${mediaIcon(tool)}</button>`
}

const tools = {
  save: '下载',
  open: '用系统程序打开',
  edit: '标记并修改',
  ref: '引用到输入框',
}

/**
 * The name is limited to the keys of the table, so no text from an answer gets into this markup.
 */
function mediaIcon(name: keyof typeof mediaIcons): string {
  return `<svg viewBox="0 0 256 256" fill="currentColor" aria-hidden="true"><path d="${mediaIcons[name]}"/></svg>`
}

const cardIcons = { image: 'picture', video: 'play', audio: 'note' } as const

/** Outlines of the icon set, which elsewhere comes as components. */
const mediaIcons = {
  save: 'M224,144v64a8,8,0,0,1-8,8H40a8,8,0,0,1-8-8V144a8,8,0,0,1,16,0v56H208V144a8,8,0,0,1,16,0Zm-101.66,5.66a8,8,0,0,0,11.32,0l40-40a8,8,0,0,0-11.32-11.32L136,124.69V32a8,8,0,0,0-16,0v92.69L93.66,98.34a8,8,0,0,0-11.32,11.32Z',
  open: 'M224,104a8,8,0,0,1-16,0V59.32l-66.33,66.34a8,8,0,0,1-11.32-11.32L196.68,48H152a8,8,0,0,1,0-16h64a8,8,0,0,1,8,8Zm-40,24a8,8,0,0,0-8,8v72H48V80h72a8,8,0,0,0,0-16H48A16,16,0,0,0,32,80V208a16,16,0,0,0,16,16H176a16,16,0,0,0,16-16V136A8,8,0,0,0,184,128Z',
  edit: 'M232,32a8,8,0,0,0-8-8c-44.08,0-89.31,49.71-114.43,82.63A60,60,0,0,0,32,164c0,30.88-19.54,44.73-20.47,45.37A8,8,0,0,0,16,224H92a60,60,0,0,0,57.37-77.57C182.3,121.31,232,76.08,232,32ZM92,208H34.63C41.38,198.41,48,183.92,48,164a44,44,0,1,1,44,44Zm32.42-94.45q5.14-6.66,10.09-12.55A76.23,76.23,0,0,1,155,121.49q-5.9,4.94-12.55,10.09A60.54,60.54,0,0,0,124.42,113.55Zm42.7-2.68a92.57,92.57,0,0,0-22-22c31.78-34.53,55.75-45,69.9-47.91C212.17,55.12,201.65,79.09,167.12,110.87Z',
  ref: 'M88,104a8,8,0,0,1,8-8h64a8,8,0,0,1,0,16H96A8,8,0,0,1,88,104Zm8,40h64a8,8,0,0,0,0-16H96a8,8,0,0,0,0,16ZM232,56V184a16,16,0,0,1-16,16H155.57l-13.68,23.94a16,16,0,0,1-27.78,0L100.43,200H40a16,16,0,0,1-16-16V56A16,16,0,0,1,40,40H216A16,16,0,0,1,232,56Zm-16,0H40V184h65.07a8,8,0,0,1,7,4l16,28,16-28a8,8,0,0,1,7-4H216Z',
  picture:
    'M216,40H40A16,16,0,0,0,24,56V200a16,16,0,0,0,16,16H216a16,16,0,0,0,16-16V56A16,16,0,0,0,216,40Zm0,16V158.75l-26.07-26.06a16,16,0,0,0-22.63,0l-20,20-44-44a16,16,0,0,0-22.62,0L40,149.37V56ZM40,172l52-52,80,80H40Zm176,28H194.63l-36-36,20-20L216,181.38V200ZM144,100a12,12,0,1,1,12,12A12,12,0,0,1,144,100Z',
  play: 'M240,128a15.74,15.74,0,0,1-7.6,13.51L88.32,229.65a16,16,0,0,1-16.2.3A15.86,15.86,0,0,1,64,216.13V39.87a15.86,15.86,0,0,1,8.12-13.82,16,16,0,0,1,16.2.3L232.4,114.49A15.74,15.74,0,0,1,240,128Z',
  note: 'M212.92,17.71a7.89,7.89,0,0,0-6.86-1.46l-128,32A8,8,0,0,0,72,56V166.1A36,36,0,1,0,88,196V102.25l112-28V134.1A36,36,0,1,0,216,164V24A8,8,0,0,0,212.92,17.71Z',
}
