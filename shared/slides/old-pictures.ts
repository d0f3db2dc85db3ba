// Office describes each picture by itself, and screenshots and photographs come with names of files that tell.
import type { Box, Size } from './elements'
import { namesUndertaking } from './names'

const work =
  /screen ?shot|bildschirm(foto|aufnahme)|capture.d.(é|e)cran|captura.de.(pantalla|tela)|schermafbeelding|schermopname|schermata|skärmbild|skjermbilde|skærmbillede|zrzut ekranu|(снимок|скриншот)|截[图圖屏]|スクリーンショット|스크린샷|whatsapp|text message|\bchat\b|\b(chart|diagram)\b|diagramm|\b(equation|formula)\b|équation|ecuaci[oó]n|equação|equazione|gleichung|vergelijking|równanie|уравнение|公式|方程|数式|수식|\bgraph (of|with|showing)|graphique à|gráfico de|grafico a|wykres|диаграмма|图表|圖表|グラフ|차트|^table\b|table with (numbers|text|words|data)/i
const mark =
  /\b(signature|draft)\b|unterschrift|entwurf|handtekening|assinatura|podpis|подпись|brouillon|borrador|署名|签名|簽名|서명|草稿/i
const stamp = /\bdraft\b|entwurf|brouillon|borrador|草稿/i
const person =
  /portrait|porträt|head ?shot|passfoto|\b(a|the) (person|man|woman)\b|\bperson\b|\bein mann\b|\beine frau\b|une personne|un homme|une femme|una persona|un hombre|una mujer|человек|мужчина|женщина|人物|男性|女性|肖像|头像|頭像|남자|여자/i
const look = /logo|\bicon|symbol|design|pattern|muster|motif|grafiken|标志|標誌|ロゴ|로고|логотип/i

/** Office calls the icons that it has ready so: "Bar chart with solid fill" is none of a talk. */
const officeIcon =
  / (with solid fill|outline|mit einfarbiger füllung|silhouette|avec un remplissage uni|contour|con relleno sólido|contorno|com preenchimento sólido|con riempimento a tinta unita|met effen opvulling)\s*$|纯色填充|轮廓/im
export const isOfficeIcon = (said: string) => officeIcon.test(said)

export const showsOrnament = (said: string) => look.test(said)

/** It shows what the old talk was about, or in small somebody who gave it. */
export const showsOldTalk = (said: string, isSmall: boolean) =>
  !look.test(said) &&
  !isOfficeIcon(said) &&
  (work.test(said) || mark.test(said) || namesUndertaking(said) || (isSmall && person.test(said)))

/** Some programs can stamp each slide only with a picture. */
export const isDescribedAsStamp = (said: string) => stamp.test(said) && !look.test(said)

const customer = /customer|client|kunde|klant|客户|客戶|顧客|お客/i
export const namesCustomer = (said: string) => customer.test(said)
export const namesLogo = (said: string) => /logo|标志|标识|商标|ロゴ/i.test(said)
export const namesCustomerLogo = (said: string) => namesLogo(said) && namesCustomer(said)

/** From this share on, a picture lies behind the whole slide. */
export const wholePage = 0.8

const anyPicture =
  /^(image|picture|photo(graph)?|graphic|bild|foto|grafik|imagen|imagem|immagine|afbeelding|obraz|kép|kuva|billede|bilde|изображение|рисунок|фото|图片|圖片|照片|画像|写真|图像|그림|사진)[\s\d]*$/i

/** What was written about a picture, where that isn't only what its program calls any. */
export const ownDescription = (told: string, name: string) => (told === name || anyPicture.test(told) ? '' : told)

/**
 * A description that is a name, as programs give none and people to the logo of their own house. Some scripts have no
 * capitals, and some houses write theirs without.
 */
export const isNameOnly = (told: string) =>
  told.length > 3 &&
  told.length <= 40 &&
  /^(\p{Lu}|\p{Lo}|\p{Ll}+$)/u.test(told) &&
  !look.test(told) &&
  !made.test(told)

/** Programs say so where they wrote it. */
const made = /automat|自动|自動|자동|图片包含/i

/** A small picture in the margin above or below, where houses have their logo. No strip. */
export function isInLogoPlace({ y, w, h }: Box, page: Size): boolean {
  const middle = (y + h / 2) / page.h
  return w * h < 0.05 * page.w * page.h && w < 8 * h && h < 4 * w && (middle < 0.2 || middle > 0.85)
}

/** More slides than a template has to show its designs: then somebody has given this talk. */
export const manySlides = 8

/**
 * A picture behind whole slides is their ground if it comes back after others. In a talk that was given, a screenshot stays
 * for the few slides that tell of it. `shown`: their places among all.
 */
export function isGround(shown: number[], count: number): boolean {
  const [first = 0, last = 0] = [shown[0], shown.at(-1)]
  const isOnFew = last - first === shown.length - 1 && shown.length <= count / 3
  return count <= manySlides || !isOnFew || first === 0 || last === count - 1
}
