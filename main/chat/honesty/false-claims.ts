import { anyOf } from '../../../shared/any-of'
import { type ClaimKind, claims } from '../../../shared/claims'
import { computerIntentPattern } from '../calls/computer-tools'

/**
 * The result that an answer speaks of although it can't exist. `possible` says of which kinds that is known: their tool
 * was offered and never called. Null when the answer is to be believed.
 */
export function detectFalseClaim(
  answer: string,
  possible: Record<ClaimKind, boolean>,
  question: string,
): ClaimKind | null {
  const copiesNote = /\[\s*Tavrin\s*(记录|检查)/.test(answer) // a note of ours, which says what its subject really did
  const speaksOf = (kind: ClaimKind, note = true) => (note && copiesNote) || claims(kind, answer)

  const wantsVideo = possible.video && videoWanted.test(question)
  if (possible.image && imageWanted.test(question) && speaksOf('image', !wantsVideo)) return 'image'
  if (wantsVideo && speaksOf('video')) return 'video'
  if (possible.search && speaksOf('search')) return 'search'
  if (possible.computer && computerIntentPattern.test(question) && speaksOf('computer', false)) return 'computer'
  return null
}

const again = '重(试|做|新生成)|再.{0,2}一次|try again|retry|regenerate'

const videoWanted = anyOf(
  '(做|生成|制作|拍|来|出|渲染|弄|剪)(?![的好完了过没]).{0,12}(视频|短片|影片|动画|片子)',
  '(视频|短片|影片|片子).{0,8}(再|重新)?(做成|改成|换成|做|生成|来|出)(?![的好完了过没吗])',
  `再([来做出试]|生成)|重(来|新做)|${again}|another (one|video|clip)`,
  String.raw`(make|generate|create|render)\b.{0,24}\b(video|clip|animation)`,
)

const imageWanted = anyOf(
  '画(?![面质风中里的得上着过家作好完])',
  '(做|生成|制作|设计|出|来|弄|修|改|换|p)(?![的好完了过没]).{0,10}(图|照片|海报|插画|头像|壁纸|logo|封面)',
  '(图|照片|海报).{0,8}(做成|改成|换成|修成|p成|生成)(?![的好完了过没吗])',
  `再([来画出做试]|生成)|重画|${again}|another (one|image|picture)`,
  String.raw`(draw|generate|make|create|design|edit|redraw|paint)\b.{0,24}\b(image|picture|photo|poster|logo|illustration|icon|wallpaper)`,
)
