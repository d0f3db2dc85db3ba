/**
 * Every icon of the interface, named after what it means there: one icon per meaning, one meaning per icon. Each comes by
 * its own path, because the package's index costs seconds. Regular is the rule; bold for carets and checks, fill for
 * states, folders and stop.
 */

export { AlarmIcon } from '@phosphor-icons/react/dist/csr/Alarm' // a prompt on a timer
export { AppWindowIcon as PageIcon } from '@phosphor-icons/react/dist/csr/AppWindow' // a web page made by the model
export { ArrowBendDownRightIcon as MoveIcon } from '@phosphor-icons/react/dist/csr/ArrowBendDownRight' // to another place
export { ArrowClockwiseIcon as RetryIcon } from '@phosphor-icons/react/dist/csr/ArrowClockwise' // again, reload
export { ArrowCounterClockwiseIcon as UndoIcon } from '@phosphor-icons/react/dist/csr/ArrowCounterClockwise' // back to an earlier state
export { ArrowDownIcon as ScrollDownIcon } from '@phosphor-icons/react/dist/csr/ArrowDown' // to the end of a thread
export { ArrowLeftIcon as BackIcon } from '@phosphor-icons/react/dist/csr/ArrowLeft'
export { ArrowRightIcon as ForwardIcon } from '@phosphor-icons/react/dist/csr/ArrowRight'
export { ArrowSquareOutIcon as OpenOutsideIcon } from '@phosphor-icons/react/dist/csr/ArrowSquareOut' // in the browser or another program
export { ArrowsLeftRightIcon as SwitchIcon } from '@phosphor-icons/react/dist/csr/ArrowsLeftRight' // another model
export { ArrowUpIcon as SendIcon } from '@phosphor-icons/react/dist/csr/ArrowUp'
export { ArrowUpRightIcon as TakeOverIcon } from '@phosphor-icons/react/dist/csr/ArrowUpRight' // a suggestion goes into the message box
export { ArticleIcon as SummaryIcon } from '@phosphor-icons/react/dist/csr/Article'
export { BellIcon as ReminderIcon } from '@phosphor-icons/react/dist/csr/Bell'
export { BinocularsIcon as ResearchIcon } from '@phosphor-icons/react/dist/csr/Binoculars'
export { BookBookmarkIcon as SkillsIcon } from '@phosphor-icons/react/dist/csr/BookBookmark'
export { BookOpenIcon as ReadIcon } from '@phosphor-icons/react/dist/csr/BookOpen' // web pages
export { BooksIcon as StudyIcon } from '@phosphor-icons/react/dist/csr/Books'
export { BrainIcon as ThinkingIcon } from '@phosphor-icons/react/dist/csr/Brain'
export { CalculatorIcon as CalculateIcon } from '@phosphor-icons/react/dist/csr/Calculator'
export { CameraIcon } from '@phosphor-icons/react/dist/csr/Camera' // a picture of the user
export { CaretDownIcon as DownIcon } from '@phosphor-icons/react/dist/csr/CaretDown'
export { CaretLeftIcon as LeftIcon } from '@phosphor-icons/react/dist/csr/CaretLeft'
export { CaretRightIcon as RightIcon } from '@phosphor-icons/react/dist/csr/CaretRight'
export { ChartBarIcon as UsageIcon } from '@phosphor-icons/react/dist/csr/ChartBar'
export { ChatCenteredTextIcon as ReferIcon } from '@phosphor-icons/react/dist/csr/ChatCenteredText' // the message will speak of it
export { ChatCircleTextIcon as ChatIcon } from '@phosphor-icons/react/dist/csr/ChatCircleText'
export { CheckIcon } from '@phosphor-icons/react/dist/csr/Check'
export { CheckCircleIcon as DoneIcon } from '@phosphor-icons/react/dist/csr/CheckCircle'
export { ClockIcon as TimeIcon } from '@phosphor-icons/react/dist/csr/Clock'
export { ClockCountdownIcon as ScheduleIcon } from '@phosphor-icons/react/dist/csr/ClockCountdown'
export { CodeIcon } from '@phosphor-icons/react/dist/csr/Code'
export { CoinsIcon as TokensIcon } from '@phosphor-icons/react/dist/csr/Coins'
export { CopyIcon } from '@phosphor-icons/react/dist/csr/Copy'
export { CpuIcon as ChipIcon } from '@phosphor-icons/react/dist/csr/Cpu' // this computer's hardware
export { CreditCardIcon as PayIcon } from '@phosphor-icons/react/dist/csr/CreditCard'
export { CropIcon } from '@phosphor-icons/react/dist/csr/Crop' // a part of a picture or page
export { CursorIcon as PointerIcon } from '@phosphor-icons/react/dist/csr/Cursor'
export { CursorClickIcon as ComputerIcon } from '@phosphor-icons/react/dist/csr/CursorClick' // the model uses the computer
export { CursorTextIcon as TypeIcon } from '@phosphor-icons/react/dist/csr/CursorText' // puts text into a field
export { DatabaseIcon as DataIcon } from '@phosphor-icons/react/dist/csr/Database'
export { DesktopIcon as LocalModelIcon } from '@phosphor-icons/react/dist/csr/Desktop'
export { DetectiveIcon as IncognitoIcon } from '@phosphor-icons/react/dist/csr/Detective'
export { DotsThreeIcon as MoreIcon } from '@phosphor-icons/react/dist/csr/DotsThree'
export { DownloadSimpleIcon as DownloadIcon } from '@phosphor-icons/react/dist/csr/DownloadSimple'
export { EraserIcon } from '@phosphor-icons/react/dist/csr/Eraser'
export { EyeIcon as ShowIcon } from '@phosphor-icons/react/dist/csr/Eye'
export { EyeSlashIcon as HideIcon } from '@phosphor-icons/react/dist/csr/EyeSlash'
export { FastForwardIcon as SeldomAskIcon } from '@phosphor-icons/react/dist/csr/FastForward' // approvals: only what is risky
export { FileIcon } from '@phosphor-icons/react/dist/csr/File'
export { FileDocIcon as WordIcon } from '@phosphor-icons/react/dist/csr/FileDoc'
export { FilePdfIcon as PdfIcon } from '@phosphor-icons/react/dist/csr/FilePdf'
export { FilePlusIcon as NewFileIcon } from '@phosphor-icons/react/dist/csr/FilePlus'
export { FilePptIcon as SlidesIcon } from '@phosphor-icons/react/dist/csr/FilePpt'
export { FileTextIcon as TextFileIcon } from '@phosphor-icons/react/dist/csr/FileText'
export { FileXlsIcon as SheetIcon } from '@phosphor-icons/react/dist/csr/FileXls'
export { FilmSlateIcon as AnimationIcon } from '@phosphor-icons/react/dist/csr/FilmSlate'
export { FilmStripIcon as VideoIcon } from '@phosphor-icons/react/dist/csr/FilmStrip'
export { FloppyDiskIcon as SaveIcon } from '@phosphor-icons/react/dist/csr/FloppyDisk'
export { FlowArrowIcon as WorkflowIcon } from '@phosphor-icons/react/dist/csr/FlowArrow'
export { FolderIcon as ProjectIcon } from '@phosphor-icons/react/dist/csr/Folder'
export { FolderMinusIcon as LeaveProjectIcon } from '@phosphor-icons/react/dist/csr/FolderMinus'
export { FolderOpenIcon as ProjectOpenIcon } from '@phosphor-icons/react/dist/csr/FolderOpen'
export { FolderPlusIcon as NewProjectIcon } from '@phosphor-icons/react/dist/csr/FolderPlus'
export { FolderSimpleIcon as FolderIcon } from '@phosphor-icons/react/dist/csr/FolderSimple'
export { FolderSimplePlusIcon as NewFolderIcon } from '@phosphor-icons/react/dist/csr/FolderSimplePlus'
export { GearSixIcon as SettingsIcon } from '@phosphor-icons/react/dist/csr/GearSix'
export { GiftIcon } from '@phosphor-icons/react/dist/csr/Gift'
export { GitBranchIcon as BranchIcon } from '@phosphor-icons/react/dist/csr/GitBranch'
export { GithubLogoIcon as RepositoryIcon } from '@phosphor-icons/react/dist/csr/GithubLogo'
export { GlobeSimpleIcon as WebIcon } from '@phosphor-icons/react/dist/csr/GlobeSimple'
export { GraduationCapIcon as LearningIcon } from '@phosphor-icons/react/dist/csr/GraduationCap'
export { HandGrabbingIcon as DragIcon } from '@phosphor-icons/react/dist/csr/HandGrabbing'
export { HandPalmIcon as AlwaysAskIcon, HandPalmIcon as YourTurnIcon } from '@phosphor-icons/react/dist/csr/HandPalm' // approvals: every change
export { HandTapIcon as ClickIcon } from '@phosphor-icons/react/dist/csr/HandTap'
export { HourglassMediumIcon as WaitIcon } from '@phosphor-icons/react/dist/csr/HourglassMedium'
export { ImageIcon } from '@phosphor-icons/react/dist/csr/Image'
export { ImageBrokenIcon as HideImageIcon } from '@phosphor-icons/react/dist/csr/ImageBroken' // without pictures
export { InfoIcon } from '@phosphor-icons/react/dist/csr/Info'
export { KanbanIcon as TasksIcon } from '@phosphor-icons/react/dist/csr/Kanban' // the list that a team shares
export { KeyIcon } from '@phosphor-icons/react/dist/csr/Key'
export { KeyboardIcon } from '@phosphor-icons/react/dist/csr/Keyboard'
export { KeyReturnIcon as EnterKeyIcon } from '@phosphor-icons/react/dist/csr/KeyReturn'
export { LightningIcon as PowerIcon } from '@phosphor-icons/react/dist/csr/Lightning'
export { ListChecksIcon as PlanIcon } from '@phosphor-icons/react/dist/csr/ListChecks'
export { ListDashesIcon as ChooseIcon } from '@phosphor-icons/react/dist/csr/ListDashes' // one of several
export { LockSimpleIcon as LockIcon } from '@phosphor-icons/react/dist/csr/LockSimple'
export { LockSimpleOpenIcon as NeverAskIcon } from '@phosphor-icons/react/dist/csr/LockSimpleOpen' // approvals: nothing
export { MagnifyingGlassIcon as SearchIcon } from '@phosphor-icons/react/dist/csr/MagnifyingGlass'
export { MagnifyingGlassMinusIcon as ZoomOutIcon } from '@phosphor-icons/react/dist/csr/MagnifyingGlassMinus'
export { MagnifyingGlassPlusIcon as ZoomInIcon } from '@phosphor-icons/react/dist/csr/MagnifyingGlassPlus'
export { MapTrifoldIcon as MapIcon } from '@phosphor-icons/react/dist/csr/MapTrifold'
export { MicrophoneIcon } from '@phosphor-icons/react/dist/csr/Microphone'
export { MinusIcon } from '@phosphor-icons/react/dist/csr/Minus'
export { MonitorIcon as SystemIcon } from '@phosphor-icons/react/dist/csr/Monitor'
export { MoonIcon as DarkIcon } from '@phosphor-icons/react/dist/csr/Moon'
export { MouseScrollIcon as ScrollIcon } from '@phosphor-icons/react/dist/csr/MouseScroll'
export { MusicNotesIcon as AudioIcon } from '@phosphor-icons/react/dist/csr/MusicNotes'
export { NotebookIcon as MemoryIcon } from '@phosphor-icons/react/dist/csr/Notebook'
export { NotePencilIcon as NewChatIcon } from '@phosphor-icons/react/dist/csr/NotePencil'
export { PaintBrushIcon as BrushIcon } from '@phosphor-icons/react/dist/csr/PaintBrush'
export { PaperclipIcon as AttachIcon } from '@phosphor-icons/react/dist/csr/Paperclip'
export { PaperPlaneTiltIcon as SendOutIcon } from '@phosphor-icons/react/dist/csr/PaperPlaneTilt' // to others, from another program
export { PauseIcon } from '@phosphor-icons/react/dist/csr/Pause'
export { PencilSimpleIcon as EditIcon } from '@phosphor-icons/react/dist/csr/PencilSimple'
export { PenNibIcon as WritingIcon } from '@phosphor-icons/react/dist/csr/PenNib'
export { PlayIcon } from '@phosphor-icons/react/dist/csr/Play'
export { PlugIcon as ApiIcon } from '@phosphor-icons/react/dist/csr/Plug' // how a model is called
export { PlugsConnectedIcon as ServicesIcon } from '@phosphor-icons/react/dist/csr/PlugsConnected'
export { PlusIcon as AddIcon } from '@phosphor-icons/react/dist/csr/Plus'
export { PresentationIcon as PresentIcon } from '@phosphor-icons/react/dist/csr/Presentation' // slides on the whole screen
export { ProhibitIcon as DeniedIcon } from '@phosphor-icons/react/dist/csr/Prohibit'
export { PulseIcon as WatchIcon } from '@phosphor-icons/react/dist/csr/Pulse' // told of every event
export { PushPinIcon as PinIcon } from '@phosphor-icons/react/dist/csr/PushPin'
export { PushPinSlashIcon as UnpinIcon } from '@phosphor-icons/react/dist/csr/PushPinSlash'
export { PuzzlePieceIcon as McpIcon } from '@phosphor-icons/react/dist/csr/PuzzlePiece'
export { QuestionIcon as HelpIcon } from '@phosphor-icons/react/dist/csr/Question'
export { QuestionMarkIcon as UnsureIcon } from '@phosphor-icons/react/dist/csr/QuestionMark' // a check could not tell
export { QueueIcon as BackgroundIcon } from '@phosphor-icons/react/dist/csr/Queue' // nobody waits for it any more
export { RepeatIcon as LoopIcon } from '@phosphor-icons/react/dist/csr/Repeat'
export { RobotIcon as BotIcon } from '@phosphor-icons/react/dist/csr/Robot' // a sub-agent
export { ScissorsIcon as CutIcon } from '@phosphor-icons/react/dist/csr/Scissors' // videos
export { SelectionIcon as BoxIcon } from '@phosphor-icons/react/dist/csr/Selection' // an area of a picture
export { ShieldCheckIcon as VerifyIcon } from '@phosphor-icons/react/dist/csr/ShieldCheck' // checks after a task
export { SidebarSimpleIcon as SidebarIcon } from '@phosphor-icons/react/dist/csr/SidebarSimple'
export { SignOutIcon } from '@phosphor-icons/react/dist/csr/SignOut'
export { SlidersHorizontalIcon as GeneralIcon } from '@phosphor-icons/react/dist/csr/SlidersHorizontal'
export { SquareSplitHorizontalIcon as CompareIcon } from '@phosphor-icons/react/dist/csr/SquareSplitHorizontal' // side by side
export { SquaresFourIcon as AppsIcon } from '@phosphor-icons/react/dist/csr/SquaresFour' // programs on the computer
export { StopIcon } from '@phosphor-icons/react/dist/csr/Stop'
export { SubtitlesIcon } from '@phosphor-icons/react/dist/csr/Subtitles'
export { SunIcon as LightIcon } from '@phosphor-icons/react/dist/csr/Sun'
export { TerminalWindowIcon as CommandIcon } from '@phosphor-icons/react/dist/csr/TerminalWindow'
export { TrashIcon as DeleteIcon } from '@phosphor-icons/react/dist/csr/Trash'
export { TrayIcon as OutputIcon } from '@phosphor-icons/react/dist/csr/Tray' // what background work has given so far
export { TreeStructureIcon as DiagramIcon } from '@phosphor-icons/react/dist/csr/TreeStructure'
export { UploadSimpleIcon as UploadIcon } from '@phosphor-icons/react/dist/csr/UploadSimple'
export { UserIcon as TeammateIcon } from '@phosphor-icons/react/dist/csr/User'
export { UserCircleIcon as AccountIcon } from '@phosphor-icons/react/dist/csr/UserCircle'
export { UsersThreeIcon as TeamIcon } from '@phosphor-icons/react/dist/csr/UsersThree'
export { WarningIcon } from '@phosphor-icons/react/dist/csr/Warning'
export { WarningCircleIcon as ErrorIcon } from '@phosphor-icons/react/dist/csr/WarningCircle'
export { WifiHighIcon as NetworkIcon } from '@phosphor-icons/react/dist/csr/WifiHigh'
export { WrenchIcon as ToolIcon } from '@phosphor-icons/react/dist/csr/Wrench'
export { XIcon as CloseIcon } from '@phosphor-icons/react/dist/csr/X'
export type { Icon } from '@phosphor-icons/react/dist/lib/types'
