// The window starts with this file, but without the code of foreign pages.

/** Pages whose box has gone and which may be shown again, by `keptAs`. Each has a process of its own. */
export const keptPages = new Map<string, { end(): void }>()

/** Ends the pages that are kept for places which begin so. */
export const endKeptPages = (start: string): void => {
  for (const [place, page] of keptPages) if (place.startsWith(start)) page.end()
}
