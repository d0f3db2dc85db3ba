import layer from '../in-page/port?bundle'
import { appOrigin } from './addresses'
import type { PortSettings } from './port-settings'

/**
 * The text that runs before any script of a page of ours. It ends at once in frames and in foreign pages, so neither
 * the token nor the port ever gets there. `bridge` is a script that leaves a function of that name.
 */
export const bridgeScript = (bridge: string, settings: PortSettings) => `(() => {
if (self !== top || location.origin !== ${JSON.stringify(appOrigin)}) return
${layer}
${bridge}
layer.start(bridge, ${JSON.stringify(settings)})
})()`
