/*
 * Draws one scene, picked by the address, from the real components of the renderer, so that their
 * looks can be judged without the program. Language, theme and motion are put on the document
 * first, then the scene is rendered with the tooltip layer beside it. Scenes that depend on shared
 * state fill it from an effect through the same functions the app exports, and the component reads
 * it from there. Handlers mostly do nothing, so what is drawn stays as it is.
 */
import '../../renderer/kit/styles/base.css'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { CommandPalette } from '../../renderer/app/CommandPalette'
import { ConfirmDialog } from '../../renderer/app/ConfirmDialog'
import { DropZone } from '../../renderer/app/DropZone'
import { ToastList } from '../../renderer/app/ToastList'
import { Button } from '../../renderer/kit/Button'
import { SegmentedControl } from '../../renderer/kit/forms/SegmentedControl'
import { Select } from '../../renderer/kit/forms/Select'
import { SettingRow, SettingsSection } from '../../renderer/kit/forms/SettingRow'
import { Slider } from '../../renderer/kit/forms/Slider'
import { Switch } from '../../renderer/kit/forms/Switch'
import { IconButton } from '../../renderer/kit/IconButton'
import {
  CloseIcon,
  CopyIcon,
  DarkIcon,
  DeleteIcon,
  EditIcon,
  FolderIcon,
  LightIcon,
  PinIcon,
} from '../../renderer/kit/icons'
import { Menu } from '../../renderer/kit/layers/Menu'
import { Modal } from '../../renderer/kit/layers/Modal'
import { Popover } from '../../renderer/kit/layers/Popover'
import { TooltipLayer } from '../../renderer/kit/layers/TooltipLayer'
import { LogoIcon, SparkLogo } from '../../renderer/kit/logo/SparkLogo'
import { Collapse } from '../../renderer/kit/motion/Collapse'
import { askConfirm, setPaletteOpen, setStoreState, showToast } from '../../renderer/state'
import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import { setLanguage } from '../../shared/texts/translate'
import './gallery.css'

/**
 * Every element of the kit in every state, for us to look at: `node tests/gallery/shots.mjs`. The address says how:
 * ?lang=en&theme=dark&scene=dialog. What carries data-force is drawn in that state ("hover", "focus-visible").
 */
const asked = new URLSearchParams(location.search)
/**
 * Anything but 'en', a missing value included, gives Chinese.
 */
const english = asked.get('lang') === 'en'
const scene = asked.get('scene')
/**
 * Picks between the two texts on the spot, apart from the renderer's own translations, which
 * `setLanguage` sets further down.
 */
const say = (zh: string, en: string) => (english ? en : zh)
/**
 * For controls whose value is fixed here: a click calls it, no state changes, and the control
 * keeps the look it is meant to show.
 */
const nothing = () => {}

/**
 * The keys are the values that `scene` can have in the address, so a new scene needs an entry here
 * to be reachable. The functions stand further down, which works because function declarations are
 * hoisted.
 */
const scenes: Record<string, () => ReactNode> = {
  kit: Kit,
  settings: Settings,
  dialog: Dialog,
  logo: Logo,
  toasts: Toasts,
  confirm: Confirm,
  palette: Palette,
  drop: Drop,
}

/**
 * Also serves as the background of the dialog and drop scenes, so what changes here shows in those
 * pictures too.
 */
function Kit() {
  // State rather than a ref: the popover needs the element itself, which is null in the first
  // render. Setting it when the div is mounted causes a second render, in which the popover has
  // its anchor.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  // The one button whose tooltip is to be seen without a mouse.
  const tipped = useRef<HTMLButtonElement>(null)
  // The wait lets the tooltip layer get ready. It is rendered after the scene, so its effects run
  // later than this one, and an event sent at once could come before anybody listens.
  useEffect(() => {
    // The event has to bubble, because a listener further up the tree would not get it otherwise.
    const timer = setTimeout(() => tipped.current?.dispatchEvent(new MouseEvent('mouseover', { bubbles: true })), 100)
    // Clears the timer if the scene goes before the 100 ms are over, or if the effect is run a
    // second time.
    return () => clearTimeout(timer)
  }, [])
  return (
    <main className="gallery">
      <div>
        <h6>{say('按钮：四种，焦点、悬停、停用、进行中', 'Buttons: four kinds, focused, hovered, off, busy')}</h6>
        <div className="gallery-row">
          <Button variant="primary">{say('保存', 'Save')}</Button>
          <Button>{say('重试', 'Retry')}</Button>
          <Button variant="ghost">{say('取消', 'Cancel')}</Button>
          <Button variant="danger">{say('删除', 'Delete')}</Button>
        </div>
        <div className="gallery-row">
          <Button variant="primary" size="sm" data-force="focus-visible">
            {say('发送', 'Send')}
          </Button>
          <Button size="sm" data-force="hover">
            {say('悬停', 'Hover')}
          </Button>
          <Button variant="primary" size="sm" disabled>
            {say('继续', 'Next')}
          </Button>
          <Button size="sm" loading>
            {say('检测', 'Check')}
          </Button>
        </div>
        <div className="gallery-row">
          <Button variant="primary" size="sm">
            {say('允许', 'Allow')}
            <kbd>Enter</kbd>
          </Button>
          <Button size="sm">
            <EditIcon />
            {say('重命名', 'Rename')}
          </Button>
          <Button variant="ghost" size="sm" data-force="hover">
            {say('拒绝', 'Deny')}
          </Button>
        </div>

        <h6>{say('图标按钮、开关、分段、标签', 'Icon buttons, switches, segments, tags')}</h6>
        <div className="gallery-row">
          <IconButton tip={say('复制', 'Copy')}>
            <CopyIcon />
          </IconButton>
          <IconButton ref={tipped} tip={say('复制  Ctrl+C', 'Copy  Ctrl+C')} data-force="hover">
            <CopyIcon />
          </IconButton>
          <IconButton tip={say('复制', 'Copy')} active>
            <CopyIcon />
          </IconButton>
          <IconButton tip={say('关闭', 'Close')} size="sm">
            <CloseIcon />
          </IconButton>
          <span className="push" />
          <Switch checked={false} onChange={nothing} />
          <Switch checked onChange={nothing} />
          <Switch checked size="sm" onChange={nothing} />
        </div>
        <div className="gallery-row">
          <SegmentedControl
            value="md"
            onChange={nothing}
            options={[
              { value: 'sm', label: say('小', 'Small') },
              { value: 'md', label: say('中', 'Medium') },
              { value: 'lg', label: say('大', 'Large') },
            ]}
          />
        </div>
        <div className="gallery-row">
          <span className="tag">{say('自带', 'Built in')}</span>
          <span className="tag wait">{say('等待确认', 'Waiting for you')}</span>
          <kbd>Ctrl</kbd>
          <kbd>K</kbd>
          <input type="checkbox" className="check" defaultChecked />
          <input type="checkbox" className="check" />
          <button type="button" className="swatch on" style={{ '--c': '#c4633f' }} />
          <button type="button" className="swatch" />
        </div>

        <h6>{say('选择框与菜单', 'Select and menu')}</h6>
        <div ref={setAnchor}>
          <Select
            value="a"
            onChange={nothing}
            options={[{ value: 'a', label: say('跟随全局默认模型', 'Same as the default model') }]}
          />
        </div>
        <Popover anchor={anchor} open onClose={nothing} matchWidth>
          <Menu
            onClose={nothing}
            items={[
              { label: say('重命名', 'Rename'), icon: <EditIcon />, hint: 'F2' },
              { label: say('置顶', 'Pin'), icon: <PinIcon />, checked: true },
              { label: say('移到项目…', 'Move to project…'), icon: <FolderIcon />, disabled: true },
              { divider: true },
              { label: say('删除', 'Delete'), icon: <DeleteIcon />, danger: true },
            ]}
          />
        </Popover>
      </div>

      <div>
        <h6>{say('输入', 'Fields')}</h6>
        <div className="gallery-row">
          <input className="input" placeholder={say('你的称呼', 'Your name')} />
          <input className="input" defaultValue={say('小丁', 'Alex')} data-force="focus" />
        </div>
        <div className="gallery-row">
          <textarea className="input" rows={2} defaultValue={say('回答简短一些。', 'Keep answers short.')} />
        </div>
        <div className="gallery-row">
          <Slider value={0.7} min={0} max={2} step={0.1} label="Temperature" onChange={nothing} />
          <span className="num">0.7</span>
          <span className="spin" />
        </div>
        <div className="gallery-row">
          <div className="progress" style={{ flex: 1 }}>
            <i style={{ '--done': 0.4 }} />
          </div>
          <div className="progress busy" style={{ flex: 1 }}>
            <i />
          </div>
        </div>
        <p className="shimmer">{say('正在连接模型', 'Connecting to the model')}</p>
        <Collapse open>
          <p style={{ paddingTop: 12 }}>{say('展开的内容', 'What was folded away')}</p>
        </Collapse>
        <Collapse open={false}>
          <p>{say('收起的内容', 'What is folded away')}</p>
        </Collapse>
        <h6>{say('字体', 'Type')}</h6>
        <p style={{ font: '400 34px/44px var(--font-script)' }}>Tavrin</p>
        <p style={{ font: '500 32px/44px var(--font-serif)', letterSpacing: '.02em' }}>
          {say('下午好，小丁', 'Good afternoon, Alex')}
        </p>
        <p style={{ font: '400 16px/1.78 var(--font-serif)' }}>
          {say(
            '换成 Joseph 形式就稳了：“增益 K 有舍入误差”——误差在 10 步后小于 0.1%。',
            'The Joseph form is stable: “the gain K is rounded” — after 10 steps the error is below 0.1%.',
          )}
        </p>
        <pre>{'if (a !== b) return a => 1 // 不显式求逆'}</pre>
      </div>
    </main>
  )
}

/**
 * Here two controls do work, so that their movement can be tried. The model list is given no
 * options and an empty value, which shows how a select looks with nothing to choose.
 */
function Settings() {
  // Moves only the segmented control. The page's theme comes from the address, so the two can
  // differ.
  const [theme, setTheme] = useState('light')
  const [on, setOn] = useState(true)
  return (
    <main style={{ width: 620, padding: 28 }}>
      <SettingsSection title={say('外观', 'Appearance')} desc={say('只影响这台电脑。', 'On this computer only.')}>
        <SettingRow label={say('主题', 'Theme')}>
          <SegmentedControl
            value={theme}
            onChange={setTheme}
            options={[
              {
                value: 'light',
                label: (
                  <>
                    <LightIcon />
                    {say('浅色', 'Light')}
                  </>
                ),
              },
              {
                value: 'dark',
                label: (
                  <>
                    <DarkIcon />
                    {say('深色', 'Dark')}
                  </>
                ),
              },
            ]}
          />
        </SettingRow>
        <SettingRow
          label={say('关闭窗口后继续运行', 'Keep running when the window is closed')}
          hint={say('任务照常进行，做完会通知你', 'Tasks go on, and you are told when they are done')}
        >
          <Switch checked={on} onChange={setOn} />
        </SettingRow>
        <SettingRow label={say('系统提示词', 'System prompt')} stack>
          <textarea className="input" rows={3} />
        </SettingRow>
        <SettingRow label={say('默认模型', 'Default model')}>
          <Select value="" onChange={nothing} options={[]} />
        </SettingRow>
      </SettingsSection>
    </main>
  )
}

/**
 * The kit lies beneath, so that the backdrop has something to cover. `open` is fixed and closing
 * does nothing, so the modal stays whatever is pressed.
 */
function Dialog() {
  return (
    <>
      <Kit />
      <Modal open onClose={nothing}>
        <header className="modal-head">
          <h2>{say('编辑项目', 'Edit project')}</h2>
          <IconButton tip={say('关闭', 'Close')}>
            <CloseIcon />
          </IconButton>
        </header>
        <div className="modal-body">
          <input className="input" style={{ width: '100%' }} autoFocus />
        </div>
        <footer className="modal-foot">
          <Button variant="ghost">{say('取消', 'Cancel')}</Button>
          <Button variant="primary">{say('保存', 'Save')}</Button>
        </footer>
      </Modal>
    </>
  )
}

/**
 * The same mark from 16 to 88 pixels, to see whether it holds at small sizes, followed by the
 * moving forms. How much moves is also up to `motion` in the address.
 */
function Logo() {
  return (
    <main className="gallery">
      <div className="gallery-row">
        {[16, 22, 28, 42, 88].map(size => (
          <SparkLogo key={size} size={size} hover />
        ))}
      </div>
      <div className="gallery-row">
        <LogoIcon size={24} spin />
        <LogoIcon size={88} spin />
        <SparkLogo size={88} intro />
      </div>
    </main>
  )
}

/**
 * Shows three kinds of toast at once: success with an action, error and info. They are sent from
 * an effect, once the list is mounted, and not during render, which must not change shared state.
 */
function Toasts() {
  useEffect(() => {
    // A life of 60,000 ms keeps each toast for a minute, long enough to be looked at.
    showToast(say('已移到「毕业论文」', 'Moved to “Thesis”'), 'success', {
      action: { label: say('撤销', 'Undo'), run: nothing },
      life: 60_000,
    })
    showToast(say('没有找到可以打开它的程序', 'No program opens this file'), 'error', { life: 60_000 })
    showToast(say('已复制', 'Copied'), 'info', { life: 60_000 })
  }, [])
  return <ToastList />
}

/**
 * The question is put into shared state by `askConfirm`, and the dialog rendered here draws it
 * from there. It needs no props for that.
 */
function Confirm() {
  useEffect(() => {
    // The promise is dropped with `void`, since nothing here depends on the answer.
    void askConfirm({
      title: say('删除这个对话？', 'Delete this chat?'),
      message: say('删除后将无法恢复。', 'This can’t be undone.'),
      okText: say('删除', 'Delete'),
      danger: true,
    })
  }, [])
  return <ConfirmDialog />
}

/**
 * Fills the store before it opens the palette, so that the palette has chats to list when it
 * appears.
 */
function Palette() {
  useEffect(() => {
    const titles = [
      say('复核卡尔曼滤波的推导', 'Check the Kalman filter proof'),
      say('周报：给导师的进展邮件', 'Weekly report'),
    ]
    // Each chat is a day older than the one before: index 0 is dated now, index 1 is 86,400,000 ms
    // earlier. The title doubles as the id, so the titles must differ from each other.
    const convs = titles.map((title, i) => ({ id: title, title, updatedAt: Date.now() - i * 86_400_000 }))
    // The cast is needed because these entries have only an id, a title and a time; a palette that
    // read more of an entry would find it undefined. `dark` is set as well, because the theme on
    // the document does not reach the store.
    setStoreState(() => ({ convs: convs as ConversationIndexEntry[], dark: asked.get('theme') === 'dark' }))
    setPaletteOpen(true)
  }, [])
  return <CommandPalette />
}

/**
 * Acts out the beginning of a drag and leaves it there: no drop or leave follows, so the zone
 * remains in the state to be shown.
 */
function Drop() {
  useEffect(() => {
    const dataTransfer = new DataTransfer()
    // An empty file is enough to make this a drag of files rather than of text.
    dataTransfer.items.add(new File([], 'a.txt'))
    // React runs the effects of children before those of their parent, so what DropZone sets up in
    // an effect is in place when this event is sent.
    window.dispatchEvent(new DragEvent('dragenter', { dataTransfer }))
  }, [])
  return (
    <>
      <Kit />
      <DropZone />
    </>
  )
}

// These go on the document before anything is rendered, so the first drawing already has the right
// fonts, colours and motion. Without values in the address the theme is light and the motion full.
document.documentElement.lang = english ? 'en' : 'zh-CN'
document.documentElement.dataset.theme = asked.get('theme') ?? 'light'
document.documentElement.dataset.motion = asked.get('motion') ?? 'full'
// Awaited before the render, because the renderer's components bring texts of their own that
// depend on the language.
await setLanguage(english ? 'en' : 'zh')

/**
 * No scene in the address gives the kit, and so does a name that is not in the table.
 */
const Scene = scenes[scene ?? 'kit'] ?? Kit
// The tooltip layer stands beside the scene, so each scene has it without rendering it itself.
createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <Scene />
    <TooltipLayer />
  </>,
)
// Set when the language is there and the render has been asked for, as a sign in the page that
// this setup has run to its end. React may still draw a little later.
document.body.classList.add('ready')
