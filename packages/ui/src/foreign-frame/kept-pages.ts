// Loaded at the start of the window, so this file must not import the code of foreign pages.

/**
 * Pages that keep running while they are not shown, by the `keptAs` of their `ForeignFrame`. Each has a process of its
 * own.
 */
export const keptPages = new Map<string, { end(): void }>()

/** Ends the kept pages whose `keptAs` begins with this text. */
export const endKeptPages = (start: string): void => {
  for (const [place, page] of keptPages) if (place.startsWith(start)) page.end()
}
