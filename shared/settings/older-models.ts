import { isOllamaEndpoint } from '../models/endpoints'
import { seesByName } from '../models/model-kinds'
import type { ModelEntry, ProviderEntry } from '../models/providers'

/** How names were read before services were asked which of their models take pictures. */
const oldNames = new RegExp(
  [
    'vl|vision|4o|gpt-4\\.1|gpt-4-turbo|gpt-5|gemini|claude|qvq|omni|llava|pixtral|minicpm-v|internvl|moondream',
    'gemma-3|llama-4|kimi-latest|step-1v|yi-vision',
    '\\bo[34]\\b|o[34]-',
    'glm-(4\\.)?\\dv',
    '-v\\d?-',
  ].join('|'),
  'i',
)

/** Models stored back then. Where one stands otherwise than guessed, the user or a check has set it. */
export function withEyesOf(provider: ProviderEntry): ProviderEntry {
  const { preset, baseURL, models } = provider
  const hasCatalogue = preset === 'tavrin' || preset === 'kilnor' || isOllamaEndpoint(baseURL, preset)
  return hasCatalogue ? provider : { ...provider, models: models.map(withEye) }
}

function withEye(model: ModelEntry): ModelEntry {
  const { id, vision, visionSet, caps } = model
  if (visionSet || caps?.vision !== undefined) return model
  const guessed = oldNames.test(id)
  return (vision ?? guessed) === guessed ? { ...model, vision: seesByName(id) } : { ...model, visionSet: true }
}
