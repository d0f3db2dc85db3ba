/*
 * Shows a turning logo while a preview waits for its content.
 */
import { LogoIcon } from '../kit/logo/SparkLogo'

export function PreviewSpinner() {
  return (
    <div className="pv-wait">
      <LogoIcon size={26} spin />
    </div>
  )
}
