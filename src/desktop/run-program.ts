import { execFile } from 'node:child_process'

export interface ProgramResult {
  code: number
  output: string
  errors: string
}

/** Runs a program of the system without a shell, so that no argument can become a command. Fails when it is missing. */
export function runProgram(
  program: string,
  options: readonly string[],
  variables: Readonly<Record<string, string>> = {},
  /** A program that takes longer is ended and counts as failed; 0 lets it take its time. */
  timeoutMs = 0,
): Promise<ProgramResult> {
  return new Promise((resolve, reject) => {
    execFile(
      program,
      [...options],
      {
        env: { ...process.env, ...variables },
        windowsHide: true,
        maxBuffer: 16 * 1024 * 1024,
        timeout: timeoutMs,
      },
      (error, output, errors) => {
        if (error && typeof error.code !== 'number') reject(error)
        else resolve({ code: Number(error?.code ?? 0), output, errors })
      },
    )
  })
}

export function isMissingProgram(error: unknown): boolean {
  return error instanceof Error && 'code' in error && error.code === 'ENOENT'
}
