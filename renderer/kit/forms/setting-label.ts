import { createContext } from 'react'

/** The id of the label that stands beside a control in its setting row: the control's name for assistive technology. */
export const SettingLabel = createContext<string | undefined>(undefined)
