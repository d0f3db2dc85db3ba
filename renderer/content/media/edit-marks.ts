/** Of a picture with marks on it, both copies are sent. Texts to translate. */
export const editMarks = {
  marked: { tip: '标记图：红色区域是要修改的位置', badge: '标记' },
  source: { tip: '原图', badge: '原图' },
}
