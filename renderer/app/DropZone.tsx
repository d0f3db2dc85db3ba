import { useEffect, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { AttachIcon } from '../kit/icons'
import { useLinger } from '../kit/motion/use-linger'
import { allowDroppedFolders, composerFilesBus, getStoreState, ipcClient } from '../state'
import './DropZone.css'

/** Takes files and folders that are dropped anywhere in the window. */
export function DropZone() {
  const [over, setOver] = useState(false)
  const drawn = useLinger(over, 220)

  useEffect(() => {
    const controller = new AbortController()
    let under: EventTarget | null = null
    const on = (
      name: 'dragenter' | 'dragover' | 'dragleave' | 'drop',
      act: (files: DataTransfer, target: EventTarget | null) => void,
    ) => {
      const listen = (event: DragEvent) => {
        if (!event.dataTransfer?.types.includes('Files')) return
        event.preventDefault() // else the page would open the file
        act(event.dataTransfer, event.target)
      }
      window.addEventListener(name, listen, { signal: controller.signal })
    }
    on('dragenter', (_files, target) => {
      under = target
      if (!settingsOpen()) setOver(true)
    })
    on('dragover', files => {
      files.dropEffect = 'copy'
    })
    // A drag enters the next element before it leaves the last. One that went out of the page meanwhile is never left.
    on('dragleave', (_files, target) => {
      if (target === under) setOver(false)
    })
    on('drop', files => {
      setOver(false)
      if (!settingsOpen()) void takeDrop(files)
    })
    return () => controller.abort()
  }, [])

  if (!drawn) return null
  return (
    <div className={over ? 'drop-zone' : 'drop-zone out'}>
      <div className="drop-box">
        <AttachIcon />
        <strong>{translate('松开以添加文件')}</strong>
        <p>{translate('支持图片、视频、PDF、Word、PPT、Excel、代码等各种文件；拖入文件夹可以让模型读写它')}</p>
      </div>
    </div>
  )
}

const settingsOpen = () => getStoreState().settingsTab !== null

async function takeDrop({ items }: DataTransfer) {
  // All at once: after the first wait the browser has emptied the list.
  const dropped = [...items].flatMap(item => {
    const file = item.getAsFile()
    return file ? { file, isFolder: item.webkitGetAsEntry()?.isDirectory === true } : []
  })
  const files = dropped.filter(entry => !entry.isFolder).map(entry => entry.file)
  if (files.length > 0) composerFilesBus.emit(files)
  const folders = dropped.filter(entry => entry.isFolder).map(entry => ipcClient.pathForFile(entry.file))
  const paths = (await Promise.all(folders)).filter(path => path !== '')
  if (paths.length > 0) await allowDroppedFolders(paths)
}
