type ReportError = (error: unknown, context: string) => void

let reportError: ReportError = () => {}

/** The crash-reporting side, handed in when reporting is configured. */
export function setErrorReporter(report: ReportError): void {
  reportError = report
}

/** Notes an error that was handled but shouldn't have happened. `context` names the place. */
export function captureHandled(error: unknown, context: string): void {
  try {
    console.error(`[${context}]`, error)
    reportError(error, context)
  } catch {
    // An error that is only noted must never become another one.
  }
}
