import { anyOf } from './any-of'

/** What models like to say they have done when they have not called the tool for it. */
export type ClaimKind = 'image' | 'video' | 'search' | 'computer'

/** The answer speaks of such a result: that it is there, or that it failed. Code in it speaks of nothing. */
export function claims(kind: ClaimKind, answer: string): boolean {
  const prose = answer.replace(/```[\s\S]*?```/g, '')
  return claimed[kind].test(
    prose.length > 2 * endsRead ? `${prose.slice(0, endsRead)}\n${prose.slice(-endsRead)}` : prose,
  )
}

/** Of a flood of text only so much is looked through at each end: that is where a model says what it did. */
const endsRead = 100_000

const pictures = '图片|图像|插画|插图|海报|头像|壁纸|照片'
const statusCode = String.raw`\b[45]\d\d\b`

const claimed: Record<ClaimKind, RegExp> = {
  image: anyOf(
    `(${pictures}|画作|[这那几]张图)(已|已经|都)?.{0,12}(生成|画|绘制|做|制作|设计)(好|完成|成功|出来|完)`,
    `(已经?|成功|顺利)([为帮给]你)?(重新)?(生成|画好|画出|绘制|制作|设计|完成)了?.{0,10}(${pictures}|[一这几]张图)`,
    String.raw`here(['’]s| is| are) (your|the) (new )?(image|picture|illustration|poster|logo)s?\b`,
    String.raw`(i['’]ve |i have )?(generated|created|drawn|made) (the|your|an?|some) (new )?(image|picture|illustration|poster|logo)s?\b`,
    '(图片|图像|生图|画图|绘图|出图).{0,16}(失败|出错|错误|不可用|报错)',
  ),
  video: anyOf(
    '(视频|短片|影片|片子).{0,14}(生成|制作|做)(好|完成|成功|出来)',
    '(已经?|成功|顺利)([为帮给]你)?(重新)?(生成|做好|制作|完成)了?.{0,10}(视频|短片|影片)',
    '生成(成功|完成|好)了',
    'video (is|has been) (ready|generated|created|made)',
    "here(['’]s| is) (your|the) (new )?video",
    "(i['’]ve |i have )?generated (the|your|a) (new )?video",
    '(视频|生成).{0,16}(失败|出错|错误|不可用|报错)',
    `返回了?.{0,8}${statusCode}`,
    `http *${statusCode}`,
    'duration.{0,12}(必须|只能|must|between)',
  ),
  search: anyOf(
    '(我|已|刚才|刚刚)经?(在网上|上网|联网)?(搜索|搜了|查了|查询了|检索)',
    '根据(搜索|检索|网上|网络|最新的?)(结果|信息|资料)',
    '搜索结果(显示|表明|来看)',
    'i (searched|looked (it|this) up|did a (quick )?search)',
    '(according to|based on) (the |my )?search results',
  ),
  computer: anyOf(
    '(已经?|刚才|刚刚)([帮为替给]你)?(在.{0,16}?[里中上])?(打开|启动|点击|点了|点开|输入|打了|填|写入|写好|保存|存好|发送|发出|关闭|关掉|切换|拖动|拖到|截了|截图)',
    '(打开|点击|输入|保存|发送|关闭|切换|填写)(了|好了|完成了?)(?!了?吗)',
    String.raw`\bi(['’]ve| have)? (now )?(opened|clicked|typed|entered|saved|closed|launched|pressed|sent|dragged)\b`,
  ),
}
