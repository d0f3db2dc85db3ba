import { translate } from '../../../shared/texts/translate'
import { composerAttachBus, showFailure, showToast } from '../../state'
import { importImageAttachment } from './import-image'

/** Puts a copy of the picture into the message box, to be spoken of. False when there is none, which the user is told. */
export async function attachPicture(src: string): Promise<boolean> {
  try {
    const picture = await importImageAttachment(src, translate('参考图'))
    if (picture) composerAttachBus.emit({ atts: [picture] })
    else showToast(translate('无法读取这张图片'), 'error')
    return picture !== null
  } catch (error) {
    showFailure(error) // the disk is full
    return false
  }
}
