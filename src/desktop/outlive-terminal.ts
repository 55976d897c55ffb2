/**
 * Whoever started this process and reads its output may go away: another program, or a terminal that is closed. Each
 * line that can't be written would then raise an error, whose note is the next such line. Call it first.
 */
export function outliveTerminal(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
  // A closed terminal ends all that was started in it. The studio's window is still there, and so is its work.
  process.on('SIGHUP', () => {})
}
