/** The build includes pictures as their bytes. */
declare module '*.png' {
  const bytes: Uint8Array
  export default bytes
}
