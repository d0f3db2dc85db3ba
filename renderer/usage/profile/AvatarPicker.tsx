/*
 * Shows the user's picture as a button that opens a hidden file input, with a second button to
 * remove the picture once there is one. A chosen file is cropped and then written to the settings,
 * from which the component reads it back, so it holds no copy of its own.
 */
import { useRef } from 'react'
import { translate } from '../../../shared/texts/translate'
import { Avatar } from '../../content/user/Avatar'
import { cropAvatar } from '../../content/user/user-picture'
import { CameraIcon, CloseIcon } from '../../kit/icons'
import { showToast, updateSettings, useStore } from '../../state'
import './AvatarPicker.css'

/**
 * This only filters what the file dialog offers; whether a file can really be read shows in
 * cropAvatar.
 */
const pictureTypes = 'image/png,image/jpeg,image/webp,image/gif,image/bmp,image/avif'

/** The user's picture, to be changed by a click. */
export function AvatarPicker({ size }: { size: number }) {
  const picture = useStore(({ settings }) => settings?.avatar)
  const file = useRef<HTMLInputElement>(null)
  return (
    <div className="avatar-picker">
      <button
        type="button"
        aria-label={picture ? translate('更换头像') : translate('设置头像')}
        data-tip={picture ? translate('更换头像') : translate('设置头像')}
        onClick={() => file.current?.click()}
      >
        <Avatar size={size} />
        <CameraIcon weight="fill" />
      </button>
      {picture && (
        <button
          type="button"
          className="avatar-remove"
          aria-label={translate('移除头像')}
          data-tip={translate('移除头像')}
          onClick={() => setAvatar(null)}
        >
          <CloseIcon weight="bold" />
        </button>
      )}
      <input
        ref={file}
        type="file"
        accept={pictureTypes}
        hidden
        onChange={({ currentTarget }) => {
          // The file list can be null or empty, and then nothing happens. The file is taken out
          // before the value is cleared, because clearing also empties the list.
          const [chosen] = currentTarget.files ?? []
          if (chosen) void takePicture(chosen)
          currentTarget.value = '' // else the same file could not be picked again
        }}
      />
    </div>
  )
}

/**
 * The settings change only after cropping has succeeded, so a failure keeps the old picture. It is
 * caught here, which is why the caller can drop the promise.
 */
async function takePicture(file: File): Promise<void> {
  try {
    setAvatar(await cropAvatar(file))
  } catch {
    showToast(translate('这张图片读不出来，换一张试试'), 'error')
  }
}

/**
 * Null removes the picture; the other settings are carried over as they are.
 */
function setAvatar(avatar: string | null): void {
  updateSettings(settings => ({ ...settings, avatar }))
}
