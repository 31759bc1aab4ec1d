"""What all trainers share: examples that keep arriving, and several processes that train one network together."""
import copy
import math
import subprocess
import sys
import threading
import time
from pathlib import Path

import numpy as np
import onnx
import torch
import torch.multiprocessing as multiprocessing
from onnx import numpy_helper

ROOT = Path(__file__).resolve().parent.parent
MODELS = ROOT / 'lane' / 'models'
DATA = ROOT / 'data' / 'training'
# Half the time where the processor knows such numbers, twice the time where it doesn't.
HALF = 'avx512_bf16' in Path('/proc/cpuinfo').read_text()

# Ends the names of weights stored with half their digits.
SHORT = '_short'


class Examples:
    """
    The latest records of an exporter, which draws and cuts new charts while the network trains. They are kept on disk,
    so that the next training starts with them: each of its processes with those of all.
    """

    def __init__(self, exporter, seed, keep, fresh):
        """`fresh`: how many new records each batch is worth; the rest of a batch was seen before."""
        self.keep = keep
        self.fresh = fresh
        self.file = DATA / f'{exporter}-{seed}.records'
        self.records = []
        self.count = 0
        drawn = 0
        for file in DATA.glob(f'{exporter}-[0-9]*.records'):
            for record in stored_records(file):
                self.add(record)
                drawn += file == self.file
        self.allowed = max(self.count, keep // 20)
        # Never the same charts again.
        command = ['node', '--import', 'tsx', f'training/export/{exporter}.ts', str(1000 * drawn + seed)]
        self.process = subprocess.Popen(command, cwd=ROOT, stdout=subprocess.PIPE)
        threading.Thread(target=self.read, daemon=True).start()
        while self.count < self.allowed and self.process.poll() is None:
            time.sleep(0.2)

    def add(self, record):
        if len(self.records) < self.keep:
            self.records.append(np.frombuffer(record, np.uint8))
        else:
            self.records[self.count % self.keep] = np.frombuffer(record, np.uint8)
        self.count += 1

    def read(self):
        with open(self.file, 'ab') as file:
            while record := read_record(self.process.stdout):
                file.write(len(record).to_bytes(4, 'little') + record)
                self.add(record)
                while self.count >= self.allowed:
                    time.sleep(0.01)

    def draw(self, random, count):
        if self.process.poll() is not None:
            sys.exit(f'the exporter ended with {self.process.returncode}')
        self.allowed = min(self.allowed, self.count + 1000) + self.fresh
        return [self.records[i] for i in random.integers(0, len(self.records), count)]


def held_out(exporter, count):
    """Records of charts whose faces and seed no training has seen; always the same ones."""
    command = ['node', '--import', 'tsx', f'training/export/{exporter}.ts', '999', 'held-out']
    with subprocess.Popen(command, cwd=ROOT, stdout=subprocess.PIPE) as process:
        records = [np.frombuffer(read_record(process.stdout), np.uint8) for _ in range(count)]
        process.kill()
    return records


def read_record(file):
    """A record comes after its length; None at the end, also when the last one was cut short."""
    length = int.from_bytes(file.read(4), 'little')
    record = file.read(length)
    return record if length and len(record) == length else None


def stored_records(path):
    if path.exists():
        with open(path, 'rb') as file:
            yield from iter(lambda: read_record(file), None)


class Team:
    """
    Processes of one thread each that average their weights every few steps. On a machine that does other things too
    this is far faster than threads, which wait for each other at every layer.
    """

    def __init__(self, size, net):
        self.size = size
        self.shared = torch.zeros(size, len(flat(net))).share_memory_()
        self.ended = torch.zeros(1).share_memory_()
        self.barrier = multiprocessing.get_context('fork').Barrier(size, timeout=600)

    def average(self, rank, net, end):
        """Gives every process the mean of all weights; answers whether the first one said that this is the end."""
        self.shared[rank] = flat(net)
        if rank == 0:
            self.ended[0] = float(end)
        self.barrier.wait()
        mean = self.shared.mean(0)
        ended = bool(self.ended[0])
        self.barrier.wait()
        unflat(net, mean)
        return ended


def weights_of(net):
    return [value for value in net.state_dict().values() if value.is_floating_point()]


def flat(net):
    return torch.cat([value.contiguous().view(-1) for value in weights_of(net)])


def unflat(net, vector):
    start = 0
    for value in weights_of(net):
        value.copy_(vector[start:start + value.numel()].view(value.shape))
        start += value.numel()


def load_weights(net, path):
    """
    Starts from a trained model: a shipped .onnx file, or a .pt file of an interrupted training. A network that has
    grown since keeps what it knew, if its new layers start by passing on what they get.
    """
    if str(path).endswith('.pt'):
        known = torch.load(path)
    else:
        known = {tensor.name.removesuffix(SHORT): torch.from_numpy(numpy_helper.to_array(tensor).copy()).float()
                 for tensor in onnx.load(str(path)).graph.initializer}
    wanted = [name for name in net.state_dict() if not name.endswith('num_batches_tracked')]
    missing = [name for name in wanted if name not in known]
    if missing == wanted:
        sys.exit(f'{path} is no such network; --start new begins without one')
    for name, value in net.state_dict().items():
        # A network for pictures twice as large halves them while it looks, and then knows as much.
        if name in known and value.dim() == 4 and value.shape[2] == 2 * known[name].shape[2]:
            known[name] = known[name].repeat_interleave(2, 2).repeat_interleave(2, 3) / 4
    net.load_state_dict(known, strict=False)
    if missing:
        print('new layers:', ', '.join(missing))


def with_share_of(net, path, share):
    """Mixes a network's weights with those it started from: the mean of both often knows more than either."""
    before = copy.deepcopy(net)
    load_weights(before, path)
    unflat(net, share * flat(before) + (1 - share) * flat(net))


def save_onnx(net, example, path, **names):
    """Batch norm stays apart from the convolutions, so that training can go on from the file; runtimes join them."""
    net = copy.deepcopy(net).to(memory_format=torch.contiguous_format).eval()
    torch.onnx.export(net, example, str(path), opset_version=13, do_constant_folding=False,
                      training=torch.onnx.TrainingMode.PRESERVE, **names)
    shorten_weights(str(path))


def shorten_weights(path):
    """Stores weights with half their digits, which no answer hangs on: the phone's bundle carries every model."""
    model = onnx.load(path)
    for tensor in list(model.graph.initializer):
        values = numpy_helper.to_array(tensor)
        if values.dtype != np.float32 or values.size < 1000:
            continue
        short = numpy_helper.from_array(values.astype(np.float16), tensor.name + SHORT)
        widen = onnx.helper.make_node('Cast', [short.name], [tensor.name], to=onnx.TensorProto.FLOAT)
        model.graph.initializer.remove(tensor)
        model.graph.initializer.append(short)
        model.graph.node.insert(0, widen)
    onnx.save(model, path)


def train(family, options):
    """Trains `family.net()` for some minutes and answers the average of its last weights."""
    torch.manual_seed(options.seed)
    DATA.mkdir(parents=True, exist_ok=True)
    net = family.net()
    if options.start:
        load_weights(net, options.start)
    team = Team(options.processes, net)
    context = multiprocessing.get_context('fork')
    helpers = [context.Process(target=work, args=(family, options, net, team, rank))
               for rank in range(1, options.processes)]
    for helper in helpers:
        helper.start()
    result = work(family, options, net, team, 0)
    for helper in helpers:
        helper.join()
    return result


def learning_rate(highest, step, share):
    """Rises over the first steps, then falls to a hundredth as the `share` of the time that is over grows."""
    falling = 0.5 + 0.5 * math.cos(math.pi * min(1, share))
    return highest * min(1, (step + 1) / 100) * (0.01 + 0.99 * falling)


def work(family, options, net, team, rank):
    torch.set_num_threads(1)
    seed = options.seed * 100 + rank
    torch.manual_seed(seed)
    random = np.random.default_rng(seed)
    examples = family.examples(seed)
    net = net.to(memory_format=torch.channels_last) if family.pictures else net
    optimiser = torch.optim.AdamW(net.parameters(), options.rate, weight_decay=2e-4)
    steady = copy.deepcopy(net)
    smooth = flat(net)
    started = reported = time.time()
    step, loss_sum, loss_count = 0, 0.0, 0
    while True:
        share = (time.time() - started) / (60 * options.minutes)
        for group in optimiser.param_groups:
            group['lr'] = learning_rate(options.rate, step, share)
        net.train()
        loss = family.loss(net, examples, random)
        optimiser.zero_grad(set_to_none=True)
        loss.backward()
        torch.nn.utils.clip_grad_norm_(net.parameters(), 2.0)
        optimiser.step()
        step += 1
        loss_sum, loss_count = loss_sum + loss.item(), loss_count + 1
        if step % 12:
            continue
        ended = team.average(rank, net, share >= 1)
        keep = min(0.98, (step + 1) / (step + 200))
        smooth = smooth * keep + flat(net) * (1 - keep)
        if rank == 0 and (ended or time.time() - reported > 60):
            reported = time.time()
            unflat(steady, smooth)
            torch.save(steady.state_dict(), DATA / f'{Path(options.out).name}.pt')
            print(f'{reported - started:5.0f} s, step {step}, loss {loss_sum / loss_count:.4f}', flush=True)
            loss_sum, loss_count = 0.0, 0
        if ended:
            examples.process.kill()
            unflat(steady, smooth)
            return steady
