import { translate } from '../texts/translate'

/** What models say they have made or done without having called a tool. */
export type Unmade = 'image' | 'video' | 'search' | 'computer'

/** Stands below an answer that keeps saying so. */
export const unmadeNotice: Record<Unmade, () => string> = {
  image: () => translate('这次回答没有生成图片。'),
  video: () => translate('这次回答没有生成视频。'),
  search: () => translate('这次回答没有上网查过。'),
  computer: () => translate('这次回答没有操作过电脑。'),
}
