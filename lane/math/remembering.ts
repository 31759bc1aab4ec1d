/** Works each answer out once; `nameOf` tells questions apart. */
export function remembering<Question, Answer>(
  answer: (question: Question) => Answer,
  nameOf: (question: Question) => number | string,
): (question: Question) => Answer {
  const known = new Map<number | string, Answer>();
  return (question) => {
    const name = nameOf(question);
    const found = known.get(name) ?? answer(question);
    known.set(name, found);
    return found;
  };
}
