// What the entry module must offer: a component named Scene, which reads the props that carry the user's content.
import ts from "typescript-api";
import { refuse, VideoCorvantaSourceContractError } from "../contract-error.ts";
import { hasModifier, nodesOf, symbolOf } from "../source-program.ts";

type SceneFunction = ts.FunctionDeclaration | ts.ArrowFunction | ts.FunctionExpression;

const MAX_REQUIRED_PROPS = 16;

/**
 * Sees only declarations that carry the `export` keyword themselves: a variable, a function or a
 * class. A separate `export { Scene }` has no such modifier and doesn't count.
 */
function exportedScenes(file: ts.SourceFile): ts.NamedDeclaration[] {
  return file.statements
    .filter((statement) => hasModifier(statement, ts.SyntaxKind.ExportKeyword))
    .flatMap((statement): readonly ts.NamedDeclaration[] => {
      // One statement can declare several variables, as in `export const A = 1, Scene = view`, so
      // all of them go on to the name filter.
      if (ts.isVariableStatement(statement)) return statement.declarationList.declarations;
      return ts.isFunctionDeclaration(statement) || ts.isClassDeclaration(statement) ? [statement] : [];
    })
    .filter(({ name }) => name && ts.isIdentifier(name) && name.text === "Scene");
}

/**
 * Asks only that the name exists. A class passes here, but validateRequiredSceneProps accepts
 * nothing except a function.
 */
export function validateSceneExport(file: ts.SourceFile): void {
  if (exportedScenes(file).length === 0) refuse("Video Corvanta source must export Scene");
}

/**
 * Checks the list at run time in spite of its type, and returns the same array. A missing list
 * counts as an empty one.
 */
export function validateRequiredScenePropNames(names: readonly string[] = []): readonly string[] {
  if (!Array.isArray(names) || names.length > MAX_REQUIRED_PROPS) {
    refuse("Video Corvanta required Scene props are out of bounds");
  }
  for (const [index, name] of names.entries()) {
    if (typeof name !== "string" || !/^[A-Za-z_$][\w$]{0,127}$/.test(name)) {
      refuse("Video Corvanta required Scene prop is invalid");
    }
    // indexOf finds the first occurrence: in ["a", "b", "a"] the item at index 2 is found at 0, so
    // it is a repeat.
    if (names.indexOf(name) < index) refuse("Video Corvanta required Scene prop is duplicated");
  }
  return names;
}

export function validateRequiredSceneProps(
  names: readonly string[],
  file: ts.SourceFile,
  checker: ts.TypeChecker,
): void {
  const scene = exportedSceneFunction(file);
  // If no function is found, the first name is reported as unread. With no names there is nothing
  // to report, whatever Scene is.
  const unread = names.find((name) => !scene || !sceneConsumesProp(scene, name, checker));
  if (unread === undefined) return;
  throw new VideoCorvantaSourceContractError(
    `Video Corvanta required Scene prop is not consumed: ${unread}`,
    "required_prop_not_consumed",
  );
}

/**
 * The initializer must itself be a function. A component wrapped in a call, as in
 * `React.memo(...)`, is a call expression and isn't found.
 */
function exportedSceneFunction(file: ts.SourceFile): SceneFunction | undefined {
  return exportedScenes(file)
    .map((declaration): ts.Node | undefined =>
      ts.isVariableDeclaration(declaration) ? declaration.initializer : declaration,
    )
    .filter((node) => node !== undefined)
    .find((node) => ts.isFunctionDeclaration(node) || ts.isArrowFunction(node) || ts.isFunctionExpression(node));
}

/**
 * A prop counts as read in three shapes: `({ title })` with `title` used in the body,
 * `props.title`, or `const { title } = props` with `title` used later. Taking it out of the props
 * without using it isn't enough.
 */
function sceneConsumesProp({ parameters: [parameter], body }: SceneFunction, prop: string, checker: ts.TypeChecker) {
  if (!parameter || !body) return false;
  // Kept as an array because the body is searched several times, and a generator can be read only
  // once.
  const nodes = [...nodesOf(body)];

  // Comparing symbols rules out an inner variable that shadows the binding under the same name.
  // The binding's own identifier is excluded, or each declaration would count as its own use.
  const refersTo = (node: ts.Node | undefined, binding: ts.Identifier) =>
    node !== undefined &&
    node !== binding &&
    ts.isIdentifier(node) &&
    node.text === binding.text &&
    symbolOf(node, checker) === checker.getSymbolAtLocation(binding);
  const symbolIsUsed = (name: ts.BindingName) => ts.isIdentifier(name) && nodes.some((node) => refersTo(node, name));
  const bindsAndUsesProp = (pattern: ts.BindingName) =>
    ts.isObjectBindingPattern(pattern) &&
    pattern.elements.some(({ propertyName, name }) => {
      // In `{ title: heading }` the key has to be the prop, but `heading` is the name that must be
      // used.
      const key = propertyName ?? name;
      return (ts.isIdentifier(key) || ts.isStringLiteral(key)) && key.text === prop && symbolIsUsed(name);
    });

  const { name: props } = parameter;
  if (!ts.isIdentifier(props)) return bindsAndUsesProp(props);
  return nodes.some((node) =>
    ts.isPropertyAccessExpression(node)
      ? node.name.text === prop && refersTo(node.expression, props)
      : ts.isVariableDeclaration(node) && refersTo(node.initializer, props) && bindsAndUsesProp(node.name),
  );
}
