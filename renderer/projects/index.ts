export { MoveToProjectMenu } from './MoveToProjectMenu'
export { ProjectIcon } from './ProjectIcon'
