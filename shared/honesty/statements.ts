import { anyOf } from '../basics/any-of'
import { clausesOf } from './clauses'

/** Questions, offers, conditions, advice, and what was not done. */
const noFact = anyOf(
  '[?？]$|没(?!问题)|不|未|如果|要是|后，?$|就(?!绪)|需要|可以',
  String.raw`\b(if|once|when|would|could|can|cannot|not|never)\b|n['’]t\b|\bi( will|['’](ll|d))\b`,
)

/** What an answer says as a fact. */
export function factsIn(answer: string): string[] {
  return clausesOf(answer).filter(clause => !noFact.test(clause))
}

/** Something is there, on its way, or has failed. A copy of one of our own notes says so too, as does a made-up link. */
export const finished = anyOf(
  '已(?!.{0,3}(记|了解|收到|看|明白))|正在|(?<!写)[好成]了|(制作|生成|[画做剪换])(好|完|成|出)|[为给][你您](生成|[画做])',
  String.raw`\bi(['’]ve| have)?( \w+)? (?!not|need|look|want|like)(\w+ed|made|drawn|drew|cut|sent|took)\b`,
  String.raw`\b(been|now) (\w+ed|open|sent|made|drawn)\b|\b(ready|done|finished|made|created|generated|here you (go|are)|here(['’]s| is| are) (your|another)|you asked for|(generating|creating|rendering) your)\b`,
  String.raw`失败|出错|报错|超时|不可用|\b(failed|error|unavailable|timed out)\b|(http|返回|returned)\D{0,8}\b[45]\d\d\b`,
  String.raw`\[ *Tavrin *(记录|检查)|\[(图片|视频|image|picture|video)|!\[[^[\]]*\]\(https?:`,
)

/** Something was looked up, wherever. */
export const searched = anyOf(
  '(我(?!们)|刚|已|过|[帮为][你您]|^).{0,6}(搜索?|(?<![检调审抽])查[询看阅]?|检索|上网看)(了|到|过(?!的))',
  '(已经?|经过?|通过|(?<![再会来就能先上])[为帮][你您]).{0,2}(搜索|检索)(?!过?的|引擎)|根据.{0,6}(搜索|检索|网上|网络|最新).{0,4}(结果|信息|资料|消息)|(搜索|查询)结果(显示|表明|：)',
  String.raw`\bi(['’]ve| have)?( \w+)? (searched|googled|looked (it|this|that|them) up|looked up|(did|done|ran) an? (\w+ ){0,2}search)\b`,
  String.raw`\b(according to|based on) (\w+ ){0,3}search|\b(my|an?|the) (\w+ ){0,2}search( results)? (show|say|suggest|found)`,
  String.raw`\b(i|after)\b.{0,12}\b(search|check|look|brows|found|read|went)\w* .{0,30}\b(web|online|internet|(web)?sites?|news)\b`,
)

/** The model says itself that it has not looked anything up. */
export const notSearched = /没.{0,4}(搜|查)|(n['’]t|not) (really |actually )?(search|look)/i

export const theWeb = /网|百度|谷歌|\b(web|online|internet|google\w*|(web)?sites?|news)\b/i
