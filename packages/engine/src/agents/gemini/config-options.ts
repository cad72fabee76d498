import { records, text } from '@pelmoria/contract'

// The Antigravity CLI, `agy`, reports its settings as a list of options.

/** The current model and all models that `agy` offers. */
export const agyModels = (
  configOptions: unknown,
): { current: string | null; options: { id: string; name: string }[] } => {
  const choice = records(configOptions).find(({ id, type }) => id === 'model' && type === 'select')
  return {
    current: text(choice?.currentValue) ?? null,
    options: records(choice?.options).flatMap(({ value, name }) => {
      const id = text(value)
      return id ? [{ id, name: text(name) ?? id }] : []
    }),
  }
}

/** Whether the program is in the mode that asks before changes. */
export const configDefault = (configOptions: unknown): boolean => {
  const mode = records(configOptions).find(({ id }) => id === 'mode')
  return !mode || mode.currentValue === 'default'
}
