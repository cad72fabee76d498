import { fields, type ProviderState, records, text, texts } from '@pelmoria/contract'

export type Models = NonNullable<ProviderState['models']>

/** A main model of the Gemini API, with its major number: no dated, preview or otherwise special one. */
const MAIN_MODEL = /^models\/(gemini-(\d+)(?:\.\d+)?-[a-z]+)$/

/** The models that the program offers. "auto" is its own choice among them. */
export const cliModels = (models: unknown): Models =>
  records(fields(models).availableModels).flatMap(({ modelId, name }) => {
    const id = text(modelId)
    return id && id !== 'auto' ? [{ id, name: text(name) ?? id }] : []
  })

/** The models of the API that are a whole generation ahead of those that the program offers. */
export const newerApiModels = (offered: Models, answer: unknown): Models => {
  const newest = Math.max(0, ...offered.map(({ id }) => Number(/^gemini-(\d+)/.exec(id)?.[1] ?? 0)))
  return records(fields(answer).models).flatMap((model) => {
    const [, id, major] = MAIN_MODEL.exec(text(model.name) ?? '') ?? []
    const answers = texts(model.supportedGenerationMethods).includes('generateContent')
    if (!id || Number(major) <= newest || !answers || model.thinking !== true) return []
    return [{ id, name: text(model.displayName) ?? id }]
  })
}

/** The model list of the Gemini API, or null: the program's own list does without it. */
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
