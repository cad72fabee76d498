const spaced = (code: string) => `${code.slice(0, 3)} ${code.slice(3)}`

/** The six digits that both sides of a pairing show. */
export const CheckNumber = ({ caption, code }: { caption: string; code: string }) => (
  <div className="my-4 rounded-xl bg-muted py-4 text-center">
    <p className="text-xs text-muted-foreground">{caption}</p>
    <p className="text-[36px]/11 font-semibold tracking-wider tabular-nums">{spaced(code)}</p>
  </div>
)
