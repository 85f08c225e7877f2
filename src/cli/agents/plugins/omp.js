
export default function (api) {
  follow(api);
}
