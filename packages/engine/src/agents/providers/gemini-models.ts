import { fields, type ProviderState, records, text, texts } from '@pelmoria/contract'

export type Models = NonNullable<ProviderState['models']>

/** Matches a regular model of the Gemini API with its major version, but no dated, preview or special model. */
const MAIN_MODEL = /^models\/(gemini-(\d+)(?:\.\d+)?-[a-z]+)$/

/** The models that the program offers, without "auto", which lets the program choose. */
export const cliModels = (models: unknown): Models =>
  records(fields(models).availableModels).flatMap(({ modelId, name }) => {
    const id = text(modelId)
    return id && id !== 'auto' ? [{ id, name: text(name) ?? id }] : []
  })

/** Models of the API with a higher major version than all those that the program offers. */
export const newerApiModels = (offered: Models, answer: unknown): Models => {
  const newest = Math.max(0, ...offered.map(({ id }) => Number(/^gemini-(\d+)/.exec(id)?.[1] ?? 0)))
  return records(fields(answer).models).flatMap((model) => {
    const [, id, major] = MAIN_MODEL.exec(text(model.name) ?? '') ?? []
    const generatesText = texts(model.supportedGenerationMethods).includes('generateContent')
    if (!id || Number(major) <= newest || !generatesText || model.thinking !== true) return []
    return [{ id, name: text(model.displayName) ?? id }]
  })
}

/** The model list of the Gemini API; null if it fails, since the program's own list is enough. */
export const apiModels = async (api: string, key: string, signal: AbortSignal): Promise<unknown> => {
  try {
    const answer = await fetch(`${api}/v1beta/models?pageSize=1000`, {
      headers: { 'x-goog-api-key': key },
      signal,
    })
    return answer.ok ? await answer.json() : null
  } catch {
    return null
  }
}
