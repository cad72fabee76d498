import { useCallback, useEffect, useState } from 'react'

const TOAST_MS = 4000

/** A passing message. Saying it again starts its time anew. */
export const useToast = () => {
  const [toast, setToast] = useState<{ text: string }>()
  useEffect(() => {
    if (!toast) return
    const timer = setTimeout(() => setToast(undefined), TOAST_MS)
    return () => clearTimeout(timer)
  }, [toast])
  return [toast?.text, useCallback((text: string) => setToast({ text }), [])] as const
}
