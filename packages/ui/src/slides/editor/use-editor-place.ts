import type { DesignFrame } from '@pelmoria/contract'
import { useEffect } from 'react'
import { pickStore } from '../../picked'
import { editorElements } from '../source'

/** The slide and the offsets of its selected elements, as the editor last reported them through `onSelect`. */
export interface EditorSelection {
  slide: string
  ats: readonly number[]
}

interface Place {
  deck: string
  slides: readonly DesignFrame[]
  selected: string | null | undefined
  selection: EditorSelection | null | undefined
}

/**
 * Tells the conversation's composer where the person is in the editor. `place` is undefined if no deck is open or its
 * slides have not been read yet.
 */
export const useEditorPlace = (sessionKey: string, place: Place | undefined): void => {
  const deck = place?.deck
  const shown = place?.slides.find(({ name }) => name === place.selected) ?? place?.slides[0]
  const slide = shown?.name ?? null
  const html = shown?.html ?? ''
  const ats = place?.selection?.slide === slide ? place.selection.ats : undefined
  const isLoading = !html && Boolean(ats?.length)

  useEffect(() => {
    if (deck === undefined) pickStore.setContext(sessionKey, null)
    // While the page of the selected elements is being read again, keep the last reported place.
    else if (!isLoading)
      pickStore.setContext(sessionKey, { deck, slide, elements: editorElements(html, ats ?? []) })
  }, [sessionKey, deck, slide, html, ats, isLoading])
  useEffect(() => () => pickStore.setContext(sessionKey, null), [sessionKey])
}
