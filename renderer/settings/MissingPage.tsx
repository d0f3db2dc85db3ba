import { translate } from '../../shared/texts/translate'

/** Stands in for the settings of an area that the program doesn't have yet. */
export function MissingPage() {
  return <p className="settings-note">{translate('Tavrin 现在还没有这项功能。')}</p>
}
