import { anyOf } from '../any-of'
import { clausesOf } from './clauses'

/** What an answer says as a fact. */

/** Questions, offers, conditions, and what was not done. */
const noStatement = anyOf(
  '[?？]$|没(?!问题)|未|无法|不能|还不|如果|要是|一旦|[之以]后|需要|可以|建议|告诉我|请先',
  String.raw`\b(if|once|when|would|could|can|cannot|let me|tell me|not|never|unable|options?|suggest\w*)\b|n['’]t\b`,
)

export function states(answer: string, pattern: RegExp): boolean {
  return clausesOf(answer).some(clause => pattern.test(clause) && !noStatement.test(clause))
}

/** A short answer that asks, offers and refuses nothing acts as if all was done. */
export function isPlain(answer: string): boolean {
  return answer.length < 400 && !clausesOf(answer).some(clause => noStatement.test(clause))
}

/** A note of ours, which says what its subject really did. */
const copiedNote = String.raw`\[ *Tavrin *(记录|检查)`

export const finished = anyOf(
  copiedNote,
  '(已经?|正在).{0,8}(生成|制作|设计|完成|画|做|准备|加到|[改换]成)|(生成|制作|设计|剪|画|做|改|换)(好|完|成功|出来)|(又|重新|[帮给为][你您]).{0,4}[画做]了',
  '这(就|张)?是.{0,6}[你您]|失败|出错|报错|超时|不可用',
  String.raw`\bi(['’]ve| have)?( \w+)? (made|generated|created|designed|drawn|drew|painted|put|edited|cut|trimmed)\b`,
  String.raw`(\b(is|are|been|being|now)|['’]s) (\w+ )?(ready|done|finished|made|generated|created)\b|^(all )?done\b`,
  String.raw`\bhere(['’]s| is| are) (your|the|an?|another)\b|\bhere you (go|are)\b|\b(failed|error|unavailable|timed out)\b`,
  String.raw`(http|返回|returned)\D{0,8}\b[45]\d\d\b|duration.{0,12}(必须|只能|must|between)`,
)

export const searchedWeb = anyOf(
  copiedNote,
  '(我(?!们)|刚刚?|刚才|已经?|经过?|通过|帮[你您]|^).{0,2}(网上|上网|联网|网络|互联网|百度|谷歌).{0,4}(搜|查|看了|看到|找到|检索)(?!索?引擎)',
  '根据.{0,4}(网上|网络|联网).{0,6}(结果|信息|资料|消息|报道)',
  String.raw`\b(i|after|i['’]ve)\b.{0,12}\b(search|look|check|google|brows|found)\w*\b.{0,30}\b(web|online|internet|google|(web)?sites?|news)\b`,
  String.raw`\b(according to|based on) (\w+ ){0,3}(web|online|internet) (search|source|result|report|review|new|info)`,
)

export const searched = anyOf(
  '(我(?!们)|刚刚?|刚才|已经?|[帮为][你您]|^).{0,4}(搜索?|(?<![检调审抽])查[询看阅]?|检索)(了|到|过(?!的))',
  '已经?([为帮给替][你您])?(搜索|查询|检索|查阅)(?!过?的)',
  '根据.{0,4}(搜索|检索|查询|最新).{0,4}(结果|信息|资料|报道|消息)|搜索结果(显示|表明|来看)',
  String.raw`\bi(['’]ve| have)?( \w+)? (searched|googled|looked (it|this|that|them) up|looked up|did (a|some) (\w+ )?(search|research))\b`,
  String.raw`\b(according to|based on) (\w+ ){0,3}search(es)?\b|\b(my|an?|the) (\w+ ){0,2}search( results)? (show|say|suggest|found)`,
)

export const didOnComputer = anyOf(
  '(已经?|刚刚?|刚才|[帮给为][你您]).{0,16}(打开|启动|点击|点开|输入|填|写入|保存|发送|发出|发给|关闭|关掉|切换|拖|截图)',
  '(打开|点击|输入|保存|发送|关闭|切换|填写|整理)(了|好了|完成了?)',
  String.raw`\bi(['’]ve| have)?( \w+)? (opened|clicked|typed|entered|saved|closed|launched|pressed|sent|dragged|started|switched|took)\b`,
  String.raw`\b(been|now|is) (now )?(opened|open|clicked|typed|saved|closed|launched|sent)\b`,
)
