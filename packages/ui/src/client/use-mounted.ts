import { useEffect, useRef } from 'react'

/** A ref that is false once the component has been removed, for work that ends later. */
export const useMounted = () => {
  const mounted = useRef(true)
  useEffect(() => {
    mounted.current = true
    return () => {
      mounted.current = false
    }
  }, [])
  return mounted
}
