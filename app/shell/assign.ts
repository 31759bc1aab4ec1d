/** `Object.assign` that lets no misspelt name and no value of another type through. */
export const assign = <Target extends object>(target: Target, changes: NoInfer<Partial<Target>>): Target =>
  Object.assign(target, changes);
