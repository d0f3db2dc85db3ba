/*
 * Ends the guide with a greeting and the name of the chosen default model, and tells where to
 * change it later, with other words for the account route.
 */
import { translate } from '../../shared/texts/translate'
import { SparkLogo } from '../kit/logo/SparkLogo'
import { useStore } from '../state'
import { chosenModel, isAccountRoute } from './offered-models'
import type { Guide } from './use-guide'

export function DonePage({ guide }: { guide: Guide }) {
  // A name of spaces trims to nothing and gets the greeting without a name, as do settings that
  // aren't loaded.
  const name = useStore(({ settings }) => settings?.userName.trim())
  return (
    <>
      <SparkLogo size={72} intro className="guide-flower" />
      <h1>{name ? translate('一切就绪，{0}', name) : translate('一切就绪')}</h1>
      <p className="guide-lead">
        {translate(
          isAccountRoute(guide)
            ? '默认模型是 {0}。余额和充值在「设置 → 账号」，以后也可以在「设置 → 模型服务」里添加自己的服务。'
            : '默认模型是 {0}。以后可以在「设置 → 模型服务」里添加更多服务。',
          chosenModel(guide)?.name ?? '',
        )}
      </p>
    </>
  )
}
