/** A menu as it travels to the page. Clicks come back as the item's `id`. */
export interface DrawnItem {
  id: number
  label?: string
  separator?: boolean
  disabled?: boolean
  items?: DrawnItem[]
}
