import { translate } from '../../shared/texts/translate'
import { ellipsize } from '../../shared/values'

/** The first that matches holds. */
const explanations: [RegExp, (message: string) => string][] = [
  // First, as the name of the file may hold any of the words below.
  [/file not found/i, () => translate('找不到素材文件（可能已经被删除）')],
  [
    /out of memory|\boom\b|allocation failed/i,
    () => translate('内存不够了：素材太长或分辨率太高，可以先剪短一些或者降低分辨率'),
  ],
  [
    /codec (hvc1|hev1)/i,
    () =>
      translate(
        '这个视频是 HEVC（H.265）编码的，这台电脑解码不了。Windows 上可以在微软商店安装「HEVC 视频扩展」后再试',
      ),
  ],
  [/can't encode|no audio encoder|not supported/i, message => translate('这台电脑编码不了这种视频：{0}', message)],
  [/could not be opened|unsupported|decod(er|ing) error/i, () => translate('有个视频打不开（格式不支持或文件损坏）')],
  [/sound is of a kind that cannot be decoded/, () => translate('声音的格式不支持，听不出说了什么')],
  [/image could not be decoded/i, () => translate('有张图片打不开（格式不支持或文件损坏）')],
]

/** A failure of the studio in the user's words. */
export function describeStudioError(message: string): string {
  return explanations.find(([pattern]) => pattern.test(message))?.[1](message) ?? ellipsize(message, 160)
}
