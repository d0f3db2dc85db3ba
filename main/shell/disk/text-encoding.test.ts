/*
 * Sends texts through encodeLikeFile and back through decodeWithEncoding, which gets the bare
 * bytes and has to find the encoding by itself. A second test looks at the bytes, where a round
 * trip would not show a wrong choice.
 */
import { expect, test } from 'vitest'
import { decodeWithEncoding, encodeLikeFile, type TextEncoding } from './text-encoding'

// Length matters as much as script: two letters give the detection far less to go by than a
// sentence. The last row has € and a dash, which windows-1252 keeps in 0x80 to 0x9f, where Latin-1
// has only control characters.
test.each<[TextEncoding, string]>([
  ['gb18030', '灯塔'],
  ['gb18030', '灯塔由花岗岩建成，高 45 米。看守人每天黄昏点灯，一个冬天记下了二百一十二艘船。'],
  ['gb18030', '[INFO] 登录成功\n'.repeat(30)],
  ['big5', '姓名,城市\n陳小明,臺北市\n林美麗,高雄市\n王大同,臺中市\n張志強,新竹市'],
  ['big5', '燈塔由花崗岩建成，高 45 米。看守人每天黃昏點燈，一個冬天記下了二百一十二艘船。'],
  ['shift_jis', '灯台は花崗岩でできていて、高さは45メートルです。冬には212隻の船を数えました。'],
  ['euc-jp', '灯台は花崗岩でできていて、高さは45メートルです。冬には212隻の船を数えました。'],
  ['euc-kr', '등대는 화강암으로 지었고 높이는 45미터입니다. 겨울에 배 212척을 세었습니다.'],
  ['windows-1251', 'Маяк построен из гранита, его высота 45 метров. За зиму смотритель насчитал 212 кораблей.'],
  [
    'windows-1250',
    'Strażnik zapalał światło o zmierzchu i zapisał przez zimę 212 statków, które minęły przylądek żółtą łodzią.',
  ],
  ['windows-1250', 'Az őr minden este meggyújtotta a fényt, és télen 212 hajót számolt össze. Ő volt az első tűzőr.'],
  ['windows-1253', 'Ο φάρος είναι από γρανίτη και έχει ύψος 45 μέτρα.'],
  ['windows-1254', 'Bekçi her akşam ışığı yaktı ve kış boyunca 212 gemi saydı.'],
  ['windows-1255', 'המגדלור בנוי מגרניט וגובהו 45 מטרים.'],
  ['windows-1256', 'بنيت المنارة من الجرانيت ويبلغ ارتفاعها 45 مترا.'],
  ['windows-1257', 'Prižiūrėtojas kiekvieną vakarą įžiebdavo šviesą ir per žiemą suskaičiavo 212 laivų.'],
  ['windows-874', 'ประภาคารสร้างด้วยหินแกรนิต สูง 45 เมตร'],
  [
    'windows-1252',
    '¿Cuántos m³? Años después, el guardián anotó más: también llegó aquí el café, según él. ¿Qué pasó allí? Nació así.',
  ],
  ['windows-1252', 'Name;Ort\nMüller;Köln\nFrançois;Liège\nÅsa;Malmö'],
  ['windows-1252', '2 × 3'],
  ['windows-1252', 'Der Wärter zählte über 212 Schiffe – für 3 € je Stück.'],
])('an old text in %s is read as it was written, and keeps its encoding', (enc, text) => {
  // A letter that the encoding lacks would turn the whole text into UTF-8, and `enc` would then
  // come back as utf8.
  expect(decodeWithEncoding(encodeLikeFile(text, enc))).toEqual({ text, enc, lossy: false })
})

test('letters with two codes keep the one that Windows writes', () => {
  // Either code decodes to the same letter, so only the bytes tell them apart.
  expect(Buffer.from(encodeLikeFile('十', 'big5')).toString('hex')).toBe('a451')
  expect(Buffer.from(encodeLikeFile('寬', 'shift_jis')).toString('hex')).toBe('faaa')
})
