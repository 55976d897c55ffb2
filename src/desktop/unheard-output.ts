/**
 * Whoever reads this process's output may go away: the program that started it, or a closed terminal. Each line that
 * can't be written would then raise an error, whose note is the next such line. Call it first.
 */
export function dropUnheardOutput(): void {
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {})
}
