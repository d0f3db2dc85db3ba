import { anyOf } from '../../../shared/basics/any-of'
import { deleteWords, inOtherLanguages, payWords } from '../../../shared/tools/risky-words'
import type { ComputerActionApproval } from '../../../shared/tools/tool'

/** Steps that the user is asked about first. */
export type Risk = ComputerActionApproval['kind']

/** What programs call them, in the languages that they speak. The first that fits counts. */
export const riskWords: [Risk, RegExp][] = [
  ['pay', anyOf(payWords, inOtherLanguages.pay)],
  ['delete', anyOf(deleteWords, inOtherLanguages.delete)],
  [
    'send',
    anyOf(
      /(?<!已)发送(?!\/)|发出|发布(?!日期|时间)|发表|提交(?!更改|历史|记录)|回复|转发|(?<!新建|插入|显示)评论|群发/,
      // Not "Post code", nor what moves a picture to the back, nor a menu of places.
      /\b(post(?!.?(code|al|proces|it\b))|reply)\b|\bsend\b(?! to$| (to )?back|\/)|publish|submit|forward (to|.*(message|mail))|tweet/,
      inOtherLanguages.send,
    ),
  ],
]

/** They bring back what was deleted, or stop what was sent. */
export const takesBack = /(^|\b(to|you) )(undo|restore|recover)\b|(?<!无法|不能|不可)(撤销|恢复(?!出厂)|还原)/i

/** What an editor takes away can be brought back by it. */
export const onlyEdits =
  /(remov|delet|discard|eras)\w* (all )?(the )?(\w+ )?(format|filter|highlight|background|border|bullet|row|column|line)\w*|(删除|移除|清除)(行|列|背景|格式|边框)/gi

export const recycleBinWords = anyOf(
  /回收站|資源回收筒|垃圾桶|废纸篓|ごみ箱|휴지통|корзина/,
  /recycle ?bin|\btrash\b|papierkorb|corbeille|papelera|cestino|lixeira/,
)
export const pasteWords =
  /^(粘贴|貼上|貼り付け|붙여넣기|вставить|(paste|einfügen|coller|pegar|colar|incolla)(?!\p{L}))/iu
export const passwordWords = anyOf(/密码|口令|pass(word|phrase|code)|\bpin\b(?! code)/, inOtherLanguages.password)
export const showWords = anyOf(
  /显示|查看|复制|顯示|複製|表示|コピー|표시|복사|показать|копировать/,
  /\b(show|reveal|display|view|unmask|copy)\b|anzeigen|einblenden|kopieren|afficher|copier|mostrar?\b|copiar/,
)
