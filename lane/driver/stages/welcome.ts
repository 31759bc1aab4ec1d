/** Another opinion is welcome, not needed: when it fails, the chart stays as far as it was corrected. */
export async function welcome(opinion: () => unknown): Promise<void> {
  try {
    await opinion();
  } catch {}
}
