import { records, text } from '@pelmoria/contract'

// How `agy` tells of its settings: as a list of options to choose from.

/** The models that the program offers, and the one that it runs. */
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

/** Whether the program asks before it changes anything. */
export const configDefault = (configOptions: unknown): boolean => {
  const mode = records(configOptions).find(({ id }) => id === 'mode')
  return !mode || mode.currentValue === 'default'
}
